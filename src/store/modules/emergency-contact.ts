import { defineStore } from 'pinia'
import { reactive, toRefs } from 'vue'
import { runAndLog } from '@/kit/errors'
import { logger } from '@/kit/log'
import { storage } from '@/kit/storage'
import { useUserStore } from './user'

export type ContactContent = 'memory' | 'keyday' | 'highlights' | 'safe_box'

/** Kept on this phone alone. */
interface EmergencyContact {
  title: string
  phone: string
  email: string
  message: string
  /** When the app last came to the front, in ms. */
  lastOpenAt: number | null
  selectedContent: ContactContent[]
  isGuardActive: boolean
}

declare module '@/kit/storage' {
  interface StoredValues {
    [contact: `emergency_contact_${string}`]: string
  }
}

export const NO_NAME = '未设置'
const log = logger('[EmergencyContact]')

const emptyContact = (): EmergencyContact => ({
  ...{ title: NO_NAME, phone: '', email: '', message: '' },
  ...{ lastOpenAt: null, selectedContent: [], isGuardActive: false },
})

/** Whom to tell in an emergency, for each user of the phone. */
export const useEmergencyContactStore = defineStore('emergencyContact', () => {
  const user = useUserStore()
  const contact = reactive(emptyContact())
  const keyOf = () =>
    `emergency_contact_${user.userInfo?.id || user.userInfo?.username || 'default'}` as const
  /** Whose contact is in memory; undefined if it can't be read, and then it isn't written over. */
  let loadedKey: string | undefined

  function loadFromStorage(): void {
    const key = keyOf()
    loadedKey = undefined
    // Not the last user's, also if this one's can't be read.
    Object.assign(contact, emptyContact())
    const read = () => {
      const stored = JSON.parse(storage.get(key) || '{}') as Partial<EmergencyContact>
      const filled = Object.entries(stored).filter(([, value]) => value)
      Object.assign(contact, Object.fromEntries(filled))
      loadedKey = key
    }
    runAndLog(read, log.error, 'Failed to load emergency contact from storage')
  }
  loadFromStorage()

  function save(): boolean {
    const { title, phone, email, message, lastOpenAt, selectedContent, isGuardActive } = contact
    const value = { title, phone, email, message, lastOpenAt, selectedContent, isGuardActive }
    const write = () => {
      storage.set(keyOf(), JSON.stringify(value))
      return true
    }
    return runAndLog(write, log.error, 'Failed to save emergency contact to storage') ?? false
  }

  /** Another user may have signed in since. */
  const follow = () => {
    if (loadedKey !== keyOf()) loadFromStorage()
  }

  /** Returns false if it couldn't be stored. */
  function setEmergencyContact({ lastOpenAt: _, ...changes }: Partial<EmergencyContact>): boolean {
    follow()
    Object.assign(contact, changes)
    return save()
  }

  function setEmergencyLastOpenAt(time: number): void {
    follow()
    if (!loadedKey) return
    contact.lastOpenAt = time
    save()
  }

  return { ...toRefs(contact), loadFromStorage, setEmergencyContact, setEmergencyLastOpenAt }
})
