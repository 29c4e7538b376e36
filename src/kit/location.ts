import { controlledAsync, KitFailure } from './controls'
import { permissions } from './permissions'
import { isDesk } from './system'

/** In WGS-84, as satellites measure. */
interface Position {
  latitude: number
  longitude: number
}

const TIMEOUT = isDesk ? 2000 : 10_000
const PERMISSIONS = ['FINE', 'COARSE'].map((kind) => `android.permission.ACCESS_${kind}_LOCATION`)

/** Position for development when the browser has none: 深圳 南山. */
const FALLBACK_POSITION: Position = { latitude: 22.5333, longitude: 113.9305 }

async function measure(): Promise<Position> {
  const { granted } = await permissions.request(PERMISSIONS)
  if (!granted.length) throw new KitFailure('getLocation:fail auth deny')
  return new Promise((resolve, reject) => {
    const fail = () => reject(new KitFailure('getLocation:fail system not open location'))
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude } }) => resolve({ latitude, longitude }),
      () => (__STAND_INS__ && isDesk ? resolve(FALLBACK_POSITION) : fail()),
      { timeout: TIMEOUT, maximumAge: 60_000 },
    )
  })
}

/**
 * After a refused permission the error text contains "auth deny". Tests can set other errors, such as "system not
 * open location".
 */
export const position = controlledAsync('location.position', measure)

/** The system's own location service, used if the first one fails. */
export const runtimePosition = controlledAsync('location.runtimePosition', measure)
