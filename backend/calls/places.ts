import { call } from './call'
import { cityGroups, hotCities } from './cities'
import { flag, maybe, record, text } from './forms'
import { cityOf } from './views'

export const place = record({
  id: text,
  name: text,
  address: text,
  country: text,
  province: text,
  city: text,
  district: text,
  street: text,
  lat: text,
  lng: text,
  adcode: text,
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
