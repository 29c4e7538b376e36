/*
 * Answers three map lookups from seed lists held in memory: the address at a coordinate, a text
 * search over places or schools, and a district with its direct children. The key check is
 * registered before the three routes, so it runs ahead of them. A handler then reads its query,
 * builds its part of the answer and lets succeed add the status fields. The seed lists are only
 * read, so requests don't affect one another.
 */
import {
  type MapAddressAnswer,
  type MapAnswer,
  type MapDistrictsAnswer,
  type MapPlace,
  type MapPlacesAnswer,
  PLAYED_MAP_KEY,
  type SelectedLocation,
} from '../../../contract/places'
import { spots } from '../../seed/places'
import { regions } from '../../seed/regions'
import { schools } from '../../seed/schools'
import { faulty } from '../faults'
import type { Site } from '../site'

/**
 * Spread once at load. Its order settles ties, because the sorts below are stable.
 */
const places = [...spots.values()]
const MOST_PLACES = 20
/** Farther from every place that it knows, the map is empty. */
const FARTHEST_METRES = 100_000

/**
 * A text search whose types hold this code is answered from the schools instead of the places.
 */
const SCHOOL = '142100'

/**
 * Degrees as numbers; NaN may stand here when a query had no usable coordinate.
 */
interface Point {
  lat: number
  lng: number
}

const pointOf = ({ lat, lng }: SelectedLocation): Point => ({ lat: Number(lat), lng: Number(lng) })

/** Metres, on a map flat enough for a city. */
function distance(one: Point, other: Point): number {
  // Metres in one degree of latitude. A degree of longitude shrinks with the cosine of the
  // latitude: at 60° it counts half, so 0.01° east is 0.01 × 0.5 × 111320, about 557 metres.
  const degree = 111_320
  const width = Math.cos((one.lat * Math.PI) / 180)
  return Math.round(Math.hypot(one.lat - other.lat, (one.lng - other.lng) * width) * degree)
}

/** In a municipality the city is an empty list. */
const placeView = (place: SelectedLocation, from?: Point): MapPlace => ({
  id: place.id,
  name: place.name,
  address: place.address,
  location: `${place.lng},${place.lat}`,
  distance: from ? String(distance(from, pointOf(place))) : [],
  pname: place.province,
  cityname: place.city || place.province,
  adname: place.district,
  adcode: place.adcode,
})

/**
 * The location comes as "lng,lat", longitude first. A missing or unreadable half becomes NaN, its
 * distances are NaN too, and no comparison with the limit holds, so the answer is the empty one.
 */
function addressAt(location: string, withPlaces: boolean): MapAddressAnswer['regeocode'] {
  const [lng = NaN, lat = NaN] = location.split(',').map(Number)
  const from = { lat, lng }
  const near = places
    .map((place) => ({ place, metres: distance(from, pointOf(place)) }))
    .filter(({ metres }) => metres < FARTHEST_METRES)
    .sort((one, other) => one.metres - other.metres)
  // With nothing near, all five names are undefined and each field below falls back to an empty
  // list.
  const { province, city, district, street, adcode } = near[0]?.place ?? {}
  return {
    formatted_address: [province, city, district, street].join('') || [],
    addressComponent: {
      country: province ? '中国' : [],
      province: province || [],
      city: city || [],
      district: district || [],
      township: street || [],
      adcode: adcode || [],
    },
    ...(withPlaces && { pois: near.slice(0, MOST_PLACES).map(({ place }) => placeView(place, from)) }),
  }
}

/** The map service: three plain questions, each with the key of the app. */
export const map: Site = (app, backend) => {
  const succeed = <A extends MapAnswer>(answer: Omit<A, 'status'>) => ({ ...answer, status: '1', info: 'OK' })

  // A wrong key is still answered with HTTP 200; only the status "0" in the body tells of the
  // failure.
  app.use('/map/*', faulty(backend, 'map'), async (context, next) => {
    if (context.req.query('key') === PLAYED_MAP_KEY) return next()
    return context.json({ status: '0', info: 'INVALID_USER_KEY' })
  })

  app.get('/map/v3/geocode/regeo', (context) => {
    const { location = '', extensions } = context.req.query()
    return context.json(succeed<MapAddressAnswer>({ regeocode: addressAt(location, extensions === 'all') }))
  })

  app.get('/map/v3/place/text', (context) => {
    // The offset is the number of results wanted, not a place to start from.
    const { keywords = '', types = '', city = '', offset = MOST_PLACES } = context.req.query()
    const wanted = keywords.trim()
    const categories = types.split('|').filter((type) => type !== SCHOOL)
    // A star turns the match round: a starred "AB" is found by the keyword "ABC", an unstarred
    // "ABC" by "AB". Without further categories every category fits.
    const isSchool = ({ category, name, hasStar }: (typeof schools)[number]) =>
      (!categories.length || categories.includes(category)) &&
      (hasStar ? wanted.includes(name) : name.includes(wanted))
    const isPlace = ({ name = '', address = '', city = '', province = '' }: SelectedLocation) =>
      [name, address, city, province].some((text) => text.includes(wanted))
    const isHere = (place: SelectedLocation) => Number([place.city, place.province].includes(city))

    // The filter returns a new list, so sorting it leaves the shared order of places alone. Places
    // in the wanted city count 1, others 0, and the ones come first.
    const found: MapPlace[] = types.includes(SCHOOL)
      ? schools.filter(isSchool).map(({ id, name, address }) => ({ id, name, address }))
      : places
          .filter(isPlace)
          .sort((one, other) => isHere(other) - isHere(one))
          .map((place) => placeView(place))
    // Every text includes an empty keyword, so without this check a blank search would find
    // everything.
    return context.json(succeed<MapPlacesAnswer>({ pois: wanted ? found.slice(0, Number(offset)) : [] }))
  })

  app.get('/map/v3/config/district', (context) => {
    const wanted = context.req.query('keywords') ?? ''
    // Code or name must match in full. Only direct children are listed, and an unknown keyword
    // succeeds with an empty list.
    const found = regions.find(({ adcode, name }) => [adcode, name].includes(wanted))
    const districts = found
      ? [{ ...found, districts: regions.filter(({ parent }) => parent === found.adcode) }]
      : []
    return context.json(succeed<MapDistrictsAnswer>({ districts }))
  })
}
