import { ref } from 'vue'
import { onAppShow } from '../app'

/** Grows whenever pictures that failed are worth another try. */
export const pictureTries = ref(0)
export const retryPictures = (): void => void pictureTries.value++

/** The first requests after the network says that it is back often fail still. In ms. */
const TRIES_ONLINE = [0, 1000, 5000]

window.addEventListener('online', () => TRIES_ONLINE.forEach((delay) => setTimeout(retryPictures, delay)))
onAppShow(retryPictures)
