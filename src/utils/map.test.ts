/*
 * Checks one position east of the converted range, one exactly on its western limit and one
 * inside, to four decimals.
 */
import { expect, test } from 'vitest'
import { wgs84ToGcj02 } from './map'

test('only positions in China are converted to the system of its maps', () => {
  expect(wgs84ToGcj02(139.69, 35.68)).toEqual({ lng: 139.69, lat: 35.68 })
  expect(wgs84ToGcj02(73.66, 35)).toEqual({ lng: 73.66, lat: 35 })
  const { lng, lat } = wgs84ToGcj02(116.397428, 39.90923)
  expect(lng).toBeCloseTo(116.40367, 4)
  expect(lat).toBeCloseTo(39.91063, 4)
})
