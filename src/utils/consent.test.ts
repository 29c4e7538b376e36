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
    .filter((name) => /^system\.(info|device)|Module\.|Push\./.test(name))

const OAID = '5f0c8d3e-7a41-4b6e-9d52-1c3b8a7e6f90'

beforeEach(() => controls.forget())

test('the phone is queried only after consent, and only once', async () => {
  const device = { platform: 'android', deviceBrand: 'Xiaomi', marketName: 'Redmi K70' }
  controls.set('system.device', { answer: device })
  controls.set('Umeng-Push.getAppChannel', { answer: ' huawei ' })
  controls.set('VarnelDeviceModule.getOAID', { answer: { data: { result: { oaid: OAID } } } })
  const ask = async () => {
    const system = getSystemInfoCached()
    const found = await Promise.all([resolveOaid(system), resolveRuntimeAppChannel()])
    return [...found, getChannelHeaderValue(), deviceHeaders(getSystemInfoCached())]
  }

  const noDevice = { 'Device-Id': '', 'version-code': '', device: '', Platform: '' }
  const unknown = { ...noDevice, 'App-Version': __APP_VERSION__ }
  expect(await ask()).toMatchObject(['', 'official', 'official', unknown])
  expect(phoneQueries()).toEqual([])

  grantPrivacyConsent()
  const known = { 'App-Channel': 'huawei', device: 'Xiaomi Redmi K70', Platform: 'Android' }
  expect(await ask()).toMatchObject([OAID, 'huawei', 'huawei', known])
  await ask()
  expect(phoneQueries()).toEqual([
    'system.info',
    'system.deviceId',
    'VarnelDeviceModule.getOAID',
    'Umeng-Push.getAppChannel',
  ])
})

test.each([
  [{ brand: 'Huawei', marketName: 'HUAWEI Mate 60' }, 'HUAWEI Mate 60'],
  [{ deviceBrand: ' ', manufacturer: 'Google', model: 'Pixel 8' }, 'Google Pixel 8'],
  [{ brand: 'vivo' }, 'vivo'],
  [{ brand: 'vivo', model: 2201 as unknown as string }, 'vivo 2201'],
])('a phone %o is called %s', (system, name) => {
  expect(deviceName(system)).toBe(name)
})

test.each([
  ['is no text is searched deeper', { oaid: 7, value: { OAID } }, OAID],
  ['is an error message is not kept', 'java.lang.SecurityException: not allowed\n\tat com.x', ''],
  ['is an empty value is not kept', { oaid: 'null' }, ''],
])('an identifier that %s', (_, answer, oaid) => {
  expect(extractOaid(answer)).toBe(oaid)
})
