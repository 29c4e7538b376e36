import '@/kit/stand-ins'
import { expect, test } from 'vitest'
import { defineComponent, h } from 'vue'
import { controls } from '@/kit/controls'
import { useUserStore } from '@/store/modules/user'
import { runPages } from '@/testing/pages'
import { grantPrivacyConsent } from '@/utils/privacy-consent'
import { usePrivacyServices } from './use-privacy-services'

test('crash reports get the id of the first user who signs in', async () => {
  const host = defineComponent(() => {
    usePrivacyServices()
    return () => h('p')
  })
  await runPages({ host }, ['host'])
  const reportedUsers = () =>
    controls
      .records('call')
      .filter(({ name }) => name === 'Bugly-Crash.setUserId')
      .map(({ detail }) => (detail as [string])[0])
  grantPrivacyConsent()
  const user = useUserStore()
  user.setToken('token')
  user.setUserInfo({ id: '7' })
  await expect.poll(reportedUsers).toEqual(['7'])
  user.logout()
  user.setUserInfo({ id: '8' })
  await expect.poll(() => user.userInfo?.id).toBe('8')
  expect(reportedUsers()).toEqual(['7'])
})
