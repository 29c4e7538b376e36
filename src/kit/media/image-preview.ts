import 'vant/es/image-preview/style/index'
import '../dialogs.css'
export { showImagePreview } from 'vant/es/image-preview'
