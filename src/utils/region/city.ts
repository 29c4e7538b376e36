import type { CityPage, SelectedLocation } from '@contract/places'
import { type FieldsOf, listOf, record, text } from '../answers'
import { call, type CallOptions } from '../request'
import { fetchAddress, readAddress } from './places'

/** Cities are named without "市". */
export const shortCityName = (name: string): string => name.trim().replace(/市$/, '')

const readCities = listOf(record({ id: text, name: text }))
const readCityPage = record({
  hot_cities: readCities,
  cities: listOf(record({ group: text, cities: readCities })),
} satisfies Partial<FieldsOf<CityPage>>)
export type CityChoices = ReturnType<typeof readCityPage>

/** All cities by their first letter, and the most chosen ones. */
export const fetchCities = (options: CallOptions) => call('city/page', {}, options, readCityPage)

interface Located {
  city: string
  /** The place as the service wants it. */
  location: SelectedLocation
}

/** The city at a position in GCJ-02, or why it isn't known. */
export async function cityAt({
  lng,
  lat,
}: {
  lng: number
  lat: number
}): Promise<Located | { message: string }> {
  const answer = await fetchAddress({ lng, lat })
  if (!answer) return { message: '网络请求失败' }
  if (answer.status !== '1') return { message: '获取定位城市失败' }
  const { component, address, places } = readAddress(answer.regeocode)
  const { township: street, ...parts } = component
  const [{ id = '', name = '', address: nearest = '' } = {}] = places
  // The map names no city for 北京, 上海, 天津 and 重庆.
  const city = shortCityName(parts.city || parts.province)
  if (!city) return { message: '未识别到当前城市' }
  const location: SelectedLocation = {
    ...parts,
    city,
    street,
    id,
    name,
    address: nearest || address,
    lat: String(lat),
    lng: String(lng),
  }
  return { city, location }
}

/** Tells the service where the user is: others see his city, and he sees people nearby. */
export const reportLocation = ({ location }: Located) =>
  call('user/current_location/update', { location }, { isShowToast: false })
