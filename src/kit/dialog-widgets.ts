import 'vant/es/dialog/style/index'
import 'vant/es/toast/style/index'
import './dialogs.css'

// Not from "vant": the app would load all its parts.
export { closeDialog, showDialog } from 'vant/es/dialog'
export { closeToast, showToast } from 'vant/es/toast'
