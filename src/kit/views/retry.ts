import { ref } from 'vue'
import { onAppShow } from '../app'

/** Grows whenever pictures that failed are worth another try. */
export const pictureTries = ref(0)
export const retryPictures = (): void => void pictureTries.value++

window.addEventListener('online', retryPictures)
onAppShow(retryPictures)
