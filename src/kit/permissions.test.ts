import { afterEach, expect, test, vi } from 'vitest'
import { clipboard } from './clipboard'
import { controls } from './controls'
import { permissions } from './permissions'

const CAMERA = 'android.permission.CAMERA'
const FINE = 'android.permission.ACCESS_FINE_LOCATION'
const COARSE = 'android.permission.ACCESS_COARSE_LOCATION'

afterEach(() => {
  controls.reset()
  vi.restoreAllMocks()
})

test.each([
  ['granted', 1, 3],
  ['refused', 2, 2],
  ['blocked', 1, 2],
] as const)(
  'a permission once %s is asked for %i times by two requests',
  async (answer, dialogs, iosStatus) => {
    controls.set('permissions.location', { answer })
    const events: unknown[] = []
    const stop = permissions.onRequest({
      confirmed: (names) => events.push(names),
      completed: (answers) => events.push(answers[answer]),
    })
    expect(await permissions.iosStatus('location')).toBe(0)
    await permissions.request([FINE, COARSE])
    await permissions.request([FINE, COARSE])
    stop()
    const names = [FINE, COARSE]
    expect(events).toEqual(dialogs === 2 ? [names, names, names, names] : [names, names, names])
    expect(await permissions.check(COARSE)).toBe(answer === 'granted')
    expect(await permissions.iosStatus('location')).toBe(iosStatus)
  },
)

test('where the browser tells no permissions, what can be used counts as granted', async () => {
  const find = vi.spyOn(navigator.geolocation, 'getCurrentPosition')
  find.mockImplementation((found) => found({} as GeolocationPosition))
  vi.spyOn(navigator.permissions, 'query').mockResolvedValue({ state: 'prompt' } as PermissionStatus)
  expect((await permissions.request([FINE])).granted).toEqual([FINE])
  vi.spyOn(navigator, 'permissions', 'get').mockReturnValue(undefined as never)
  expect((await permissions.request([FINE])).granted).toEqual([FINE])
  find.mockImplementation((_, failed) => failed!({} as GeolocationPositionError))
  expect((await permissions.request([FINE])).refused).toEqual([FINE])
  expect(await clipboard.canReadUnasked()).toBe(false)

  // Notifications tell it themselves.
  const notification = { permission: 'default', requestPermission: vi.fn() }
  vi.stubGlobal('Notification', notification)
  expect((await permissions.request(['push'])).refused).toEqual(['push'])
  notification.requestPermission.mockImplementation(() => (notification.permission = 'denied'))
  expect((await permissions.request(['push'])).blocked).toEqual(['push'])
  vi.unstubAllGlobals()
})

test('the dialog does not ask for what is already granted', async () => {
  controls.set('permissions.camera', { answer: 'granted' })
  controls.set('permissions.location', { answer: 'blocked' })
  await permissions.request([CAMERA])
  const asked: string[][] = []
  const stop = permissions.onRequest({ confirmed: (names) => asked.push(names) })
  expect(await permissions.request([CAMERA, FINE])).toEqual({
    granted: [CAMERA],
    refused: [],
    blocked: [FINE],
  })
  stop()
  expect(asked).toEqual([[FINE]])
})
