import { readonly, type Ref, ref, watch } from 'vue'
import { displayAddress } from '../files'

/** Addresses that an element can load directly. All others are looked up in the app's files. */
const DIRECT = /^$|^(https?|data|blob):|^\/static\//

/** Turns any address into one an element can load; '' while it is looked up. `onMissing` runs if there is none. */
export function useDisplayAddress(source: () => string, onMissing = () => {}): Readonly<Ref<string>> {
  const address = ref('')
  watch(
    source,
    async (requested) => {
      address.value = DIRECT.test(requested) ? requested : ''
      if (address.value === requested) return
      const found = await displayAddress(requested).catch(() => '')
      if (requested !== source()) return
      address.value = found
      if (!found) onMissing()
    },
    { immediate: true },
  )
  return readonly(address)
}
