import type { MapAddressAnswer, MapPlacesAnswer, SelectedLocation } from '@contract/places'
import { listOf, record } from '../answers'
import { askMap, readPart } from './map-service'

/** In GCJ-02, as Chinese maps measure. */
export interface Point {
  lng: number
  lat: number
}

const readPlace = record({
  ...{ id: readPart, name: readPart, address: readPart },
  /** "lng,lat" */
  location: readPart,
  /** From the point that was asked for, in metres. */
  distance: readPart,
  ...{ pname: readPart, cityname: readPart, adname: readPart, adcode: readPart },
})
/** A place as the map service lists it. */
export type PoiItem = ReturnType<typeof readPlace>

const readComponent = record({
  ...{ country: readPart, province: readPart, city: readPart, district: readPart, township: readPart },
  adcode: readPart,
})
/** The area around a point. The map names no city for 北京, 上海, 天津 and 重庆. */
export type Area = ReturnType<typeof readComponent>

export const fetchAddress = ({ lng, lat }: Point): Promise<MapAddressAnswer | undefined> =>
  askMap('geocode/regeo', { output: 'json', location: `${lng},${lat}`, radius: '1000', extensions: 'all' })

const readAnswer = record({
  formatted_address: readPart,
  addressComponent: readComponent,
  pois: listOf(readPlace),
})

export function readAddress(answer: MapAddressAnswer['regeocode']) {
  const { formatted_address: address, addressComponent: component, pois } = readAnswer(answer)
  const { province, city, district, adcode } = component
  const places = pois.map((place) => ({
    ...place,
    ...{ pname: province, cityname: city || province, adname: district, adcode },
  }))
  return { address, component, places }
}

/** Places of the given city come first. */
export const findPlaces = (keywords: string, city: string): Promise<MapPlacesAnswer | undefined> =>
  askMap('place/text', { keywords, offset: '20', page: '1', ...(city && { city }) })

export const readPlaces = ({ pois }: MapPlacesAnswer): PoiItem[] => listOf(readPlace)(pois)

/** What the user chooses instead of a place. */
export const NO_PLACE: SelectedLocation = { name: '不显示位置', hide_location: true }

/** `area` fills in what the map doesn't say about the place. */
export function buildSelectedLocation(place: PoiItem, area?: Area): SelectedLocation {
  const [lng = '', lat = ''] = place.location.split(',')
  return {
    id: place.id,
    name: place.name,
    address: place.address,
    lat,
    lng,
    adcode: place.adcode || area?.adcode || '',
    country: area?.country || '中国',
    province: place.pname || area?.province || '',
    city: place.cityname || place.pname || area?.city || area?.province || '',
    district: place.adname || area?.district || '',
    street: area?.township ?? '',
  }
}
