import { ref } from 'vue'
import { onAppShow } from '../app'

/** Increases when failed pictures and lists should be loaded again. */
export const retries = ref(0)
export const retryFailed = (): void => void retries.value++

/** Times after the network has returned, in ms: the first requests often still fail. */
const RETRY_TIMES = [0, 1000, 5000]

window.addEventListener('online', () => RETRY_TIMES.forEach((delay) => setTimeout(retryFailed, delay)))
onAppShow(retryFailed)

/** Surely: then nothing that is sent leaves the phone. */
export const isOffline = (): boolean => !navigator.onLine
