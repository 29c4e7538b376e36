import '@/kit/stand-ins'
import { beforeEach, expect, test } from 'vitest'
import { getChannelHeaderValue, resolveRuntimeAppChannel } from '@/config/env'
import { controls } from '@/kit/controls'
import { grantPrivacyConsent } from './privacy-consent'
import { deviceHeaders, deviceName } from './request/device-headers'
import { extractOaid, resolveOaid } from './request/oaid'
import { getSystemInfoCached } from './system-info'

const phoneQueries = () =>
  controls
    .records('call')
    .map(({ name }) => name)
    .filter((name) => /^system\.(info|deviceIdentifier)|Module\.|Push\./.test(name))

beforeEach(() => controls.forget())

test('the phone is queried only after consent, and only once', async () => {
  const device = { platform: 'android', deviceBrand: 'Xiaomi', marketName: 'Redmi K70' }
  controls.set('system.device', { answer: device })
  controls.set('Umeng-Push.getAppChannel', { answer: ' huawei ' })
  controls.set('VarnelDeviceModule.getOAID', { answer: { data: { result: { oaid: 'oaid-1' } } } })
  const ask = async () => {
    const system = getSystemInfoCached()
    const found = await Promise.all([resolveOaid(system), resolveRuntimeAppChannel()])
    return [...found, getChannelHeaderValue(), deviceHeaders(getSystemInfoCached())]
  }

  const unknown = { 'Device-Id': '', 'version-code': '', device: '', Platform: '', 'App-Version': '1.0.4' }
  expect(await ask()).toMatchObject(['', 'official', 'official', unknown])
  expect(phoneQueries()).toEqual([])

  grantPrivacyConsent()
  const known = { 'App-Channel': 'huawei', device: 'Xiaomi Redmi K70', Platform: 'Android' }
  expect(await ask()).toMatchObject(['oaid-1', 'huawei', 'huawei', known])
  await ask()
  expect(phoneQueries()).toEqual(['system.info', 'VarnelDeviceModule.getOAID', 'Umeng-Push.getAppChannel'])
})

test.each([
  [{ brand: 'Huawei', marketName: 'HUAWEI Mate 60' }, 'HUAWEI Mate 60'],
  [{ deviceBrand: ' ', manufacturer: 'Google', model: 'Pixel 8' }, 'Google Pixel 8'],
  [{ brand: 'vivo' }, 'vivo'],
])('a phone %o is called %s', (system, name) => {
  expect(deviceName(system)).toBe(name)
})

test('an identifier that is no text is searched deeper', () => {
  expect(extractOaid({ oaid: 7, value: { OAID: 'found' } })).toBe('found')
})
