import { areaList } from '@vant/area-data'
import type { Region } from '.'

/** The map service may not list them. Two digits of a code stand for the province, four for a city. */
const LISTS = [
  { length: 2, list: areaList.city_list },
  { length: 4, list: areaList.county_list },
]

export function districtsOfTaiwan(code: string): Region[] {
  const level = LISTS[code.endsWith('0000') ? 0 : 1]!
  const prefix = code.slice(0, level.length)
  if (!code.startsWith('71')) return []
  return Object.entries(level.list).flatMap(([code, name]) =>
    code.startsWith(prefix) && !name.startsWith('其它') ? { code, name } : [],
  )
}
