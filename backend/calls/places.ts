import { call } from './call'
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

export const places = [
  call('user/current_location/update', { location: place }, ({ location }, caller) =>
    caller.changeUser({ current_location: location }),
  ),

  call('city/page', {}, (_, { user }) => ({
    hot_cities: hotCities,
    cities: cityGroups,
    ip_city: { id: '0', name: cityOf(user.current_location) },
  })),
]
