import '@/kit/older-browsers'
import '@/styles/base.css'
import { showPhoneFrame } from '@/kit/frame'
import { becomeTheOnlyWindow } from '@/kit/one-window'
import { openStorage } from '@/kit/storage'

// The app's modules read the storage while they load, so it must be in memory before.
async function start(): Promise<void> {
  await becomeTheOnlyWindow()
  await openStorage()
  await import('./main')
}

if (!showPhoneFrame()) void start()
