import '@/styles/base.css'
import { showPhoneFrame } from '@/kit/frame'
import { becomeTheOnlyWindow } from '@/kit/one-window'
import { openStorage } from '@/kit/storage'

// The app's modules read the store while they load, so it is in memory before the first of them runs.
async function start(): Promise<void> {
  await becomeTheOnlyWindow()
  await openStorage()
  await import('./main')
}

if (!showPhoneFrame()) void start()
