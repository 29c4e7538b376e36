import type { PlaceCalls } from '../../contract/places'
import { call, type Handlers } from './call'
import { cityGroups, hotCities } from './cities'
import { flag, line, maybe, record } from './forms'
import { cityOf } from './views'

export const place = record({
  id: line,
  name: line,
  address: line,
  country: line,
  province: line,
  city: line,
  district: line,
  street: line,
  lat: line,
  lng: line,
  adcode: line,
  is_ip: maybe(flag),
})

export const places: Handlers<PlaceCalls> = {
  'user/current_location/update': call({ location: place }, ({ location }, caller) =>
    caller.changeUser({ current_location: location }),
  ),

  'city/page': call({}, (_, { user }) => ({
    hot_cities: hotCities,
    cities: cityGroups,
    ip_city: { id: '0', name: cityOf(user.current_location) },
  })),
}
