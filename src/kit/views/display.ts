import { readonly, type Ref, ref, watch } from 'vue'
import { displayAddress } from '../files'

/** Addresses that an element loads as they are; all others are looked up among the app's files. */
const PLAIN = /^$|^(https?|data|blob):|^\/static\//

/** What an element can load for an address of any form: empty while it is looked up, `missing` when there is none. */
export function useDisplayAddress(source: () => string, missing = () => {}): Readonly<Ref<string>> {
  const address = ref('')
  watch(
    source,
    async (asked) => {
      address.value = PLAIN.test(asked) ? asked : ''
      if (address.value === asked) return
      const found = await displayAddress(asked).catch(() => '')
      if (asked !== source()) return
      address.value = found
      if (!found) missing()
    },
    { immediate: true },
  )
  return readonly(address)
}
