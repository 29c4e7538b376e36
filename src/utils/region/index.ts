import type { MapDistrictsAnswer } from '@contract/places'
import { text } from '../answers'
import { askMap } from './map-service'
import { MUNICIPALITIES } from './municipalities'

export interface Region {
  /** '' for a region that is known by its name only. */
  code: string
  name: string
}

export const COUNTRY: Region = { code: '', name: '中国' }

/** The districts of a region; undefined after an error. */
export async function fetchDistricts({ code, name }: Region): Promise<Region[] | undefined> {
  const question = { keywords: code || name, subdistrict: '1', extensions: 'base' }
  const answer = await askMap<MapDistrictsAnswer>('config/district', question)
  if (answer?.status !== '1') return undefined
  const listed = (answer.districts?.[0]?.districts ?? []).map(({ adcode, name }) => ({
    code: text(adcode).trim(),
    name: text(name).trim(),
  }))
  const isSame = (one: Region, other: Region) => one.code === other.code && one.name === other.name
  const districts = listed.filter(
    (region, place) =>
      region.code && region.name && listed.findIndex((other) => isSame(other, region)) === place,
  )
  return districts.length ? districts : (await import('./taiwan')).districtsOfTaiwan({ code, name })
}

/** A chosen region, from the province down. */
export interface RegionPayload {
  level: string
  items: { id: string; name: string; level: string }[]
}

export function regionPayloadToLocation({ items }: RegionPayload) {
  const nameOf = (wanted: string) => items.find(({ level }) => level === wanted)?.name ?? ''
  return { province: nameOf('province'), city: nameOf('city'), district: nameOf('district') }
}

const PARTS = /^(.+?(?:省|自治区|特别行政区|行政区|市))(.+?(?:县|市|区|盟|自治州))(.+)$/

/** The names in a stored region: "广东省-深圳市-南山区", or without the dashes. */
export function splitRegion(region: string): string[] {
  const bare = region.replace(/[\s－—]/g, '')
  const parts = bare.split('-').filter(Boolean)
  if (parts.length > 1) return parts.slice(0, 3)
  const municipality = MUNICIPALITIES.find((name) => bare.startsWith(name))
  if (!municipality) return PARTS.exec(bare)?.slice(1) ?? parts
  const rest = bare.slice(municipality.length).replace(municipality, '')
  const kind = ['市辖区', '县'].find((name) => rest.startsWith(name)) ?? '市辖区'
  return [municipality, kind, rest.replace(kind, '')].filter(Boolean)
}
