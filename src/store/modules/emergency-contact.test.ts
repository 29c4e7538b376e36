import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { storage } from '@/kit/storage'
import { useEmergencyContactStore } from './emergency-contact'
import { useUserStore } from './user'

/** As after a restart of the app. */
const startAs = (id: string) => {
  setActivePinia(createPinia())
  useUserStore().setUserInfo({ id })
}
beforeEach(() => startAs('one'))

test('each user of a phone has a contact of his own', () => {
  useEmergencyContactStore().setEmergencyContact({
    title: '周岩',
    message: '别担心',
    selectedContent: ['safe_box'],
  })
  useUserStore().setUserInfo({ id: 'two' })
  useEmergencyContactStore().setEmergencyLastOpenAt(5)
  expect(useEmergencyContactStore()).toMatchObject({ title: '未设置', message: '', lastOpenAt: 5 })
  useEmergencyContactStore().setEmergencyContact({ title: '林建国' })
  startAs('one')
  expect(useEmergencyContactStore()).toMatchObject({
    title: '周岩',
    selectedContent: ['safe_box'],
    lastOpenAt: null,
  })
})

test("an entry that can't be read stays until the user writes a new one", () => {
  storage.set('emergency_contact_one', '{"title":"周')
  useEmergencyContactStore().setEmergencyLastOpenAt(5)
  expect(storage.get('emergency_contact_one')).toBe('{"title":"周')
  useEmergencyContactStore().setEmergencyContact({ title: '周岩' })
  expect(storage.get('emergency_contact_one')).toContain('"周岩"')
})
