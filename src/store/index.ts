import { createPinia } from 'pinia'
import { createPersistedState } from 'pinia-plugin-persistedstate'
import { storage } from '@/kit/storage'

/**
 * All stores of the app. Fields that a store names in `persist` are saved in the phone's storage under the store's
 * id.
 */
export const createStores = () =>
  createPinia().use(
    createPersistedState({
      storage: {
        getItem(id) {
          const stored: unknown = storage.get(id as 'user')
          return typeof stored === 'string' ? stored : JSON.stringify(stored)
        },
        setItem: (id, value) => storage.set(id as 'user', value),
      },
    }),
  )
