import { showPhoneFrame } from '@/kit/frame'
import { becomeTheOnlyWindow } from '@/kit/one-window'
import { openStorage } from '@/kit/storage'
import '@/styles/base.css'

// The app's modules read the store while they load, so it is in memory before the first of them runs.
if (!showPhoneFrame())
  becomeTheOnlyWindow()
    .then(openStorage)
    .then(() => import('./main'))
