import { storage } from '@/kit/storage'

declare module '@/kit/storage' {
  interface StoredValues {
    /** Whose closing was sent, while nobody knows whether it arrived. */
    'varnel:account:closing': string
  }
}

const KEY = 'varnel:account:closing'

export const markClosing = (userId: string): void => storage.set(KEY, userId)
/** Empty if no closing is uncertain. */
export const closingUser = (): string => storage.get(KEY)
export const forgetClosing = (): void => storage.remove(KEY)
