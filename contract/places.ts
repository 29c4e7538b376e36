import type { Call } from './wire'

/** A chosen place. Coordinates are GCJ-02, as text. */
export interface SelectedLocation {
  id?: string
  name?: string
  address?: string
  country?: string
  province?: string
  city?: string
  district?: string
  street?: string
  lat?: string
  lng?: string
  adcode?: string
  is_ip?: boolean
  /** Set by the app alone, with a name that says so: the user doesn't want to show a place. */
  hide_location?: boolean
}

export interface City {
  id?: string
  name?: string
  /** The first letter of its name in pinyin. */
  group?: string
}

export interface CityPage {
  hot_cities?: City[]
  cities?: { group?: string; cities?: City[] }[]
  ip_city?: City
}

export interface PlaceCalls {
  'user/current_location/update': Call<{ location: SelectedLocation }>
  'city/page': Call<object, CityPage>
}

/** The key that the played map service takes; the real one's is a setting of the app. */
export const PLAYED_MAP_KEY = '5f0c2b9e7d1a48c3b6e49f02a7d8135c'

/** The map service leaves an empty list where a text is unknown. */
export type MapText = string | []

/** `status` is "1" for success. */
export interface MapAnswer {
  status: string
  info?: string
}

export interface MapPlace {
  id?: string
  name?: MapText
  address?: MapText
  /** "lng,lat" */
  location?: MapText
  distance?: MapText
  pname?: MapText
  cityname?: MapText
  adname?: MapText
  adcode?: MapText
}

/** "v3/geocode/regeo" */
export interface MapAddressAnswer extends MapAnswer {
  regeocode?: {
    formatted_address?: MapText
    addressComponent?: {
      country?: MapText
      province?: MapText
      city?: MapText
      district?: MapText
      township?: MapText
      adcode?: MapText
    }
    pois?: MapPlace[]
  }
}

/** "v3/place/text" */
export interface MapPlacesAnswer extends MapAnswer {
  pois?: MapPlace[]
}

export interface MapDistrict {
  adcode?: MapText
  name?: string
  level?: string
  districts?: MapDistrict[]
}

/** "v3/config/district" */
export interface MapDistrictsAnswer extends MapAnswer {
  districts?: MapDistrict[]
}
