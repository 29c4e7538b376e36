import type { MapPlacesAnswer } from '@contract/places'
import { text } from '../answers'
import { findColleges } from '../profile'
import { askMap } from './map-service'

/** The map's category of all schools. */
const ALL_SCHOOLS = '142100'
const CATEGORIES: Record<string, string> = { 职业技术学校: '141206', 中学: '141202', 小学: '141203' }
/** Without a result these are asked for once more with the kind of school at the end. */
const SUFFIXES = ['中学', '小学']

export const SCHOOL_KINDS = ['大学', '职业技术学校', '中学', '小学'] as const

const OTHER_NAMES: Record<string, string> = {
  ...{ 专科: '大学', 本科: '大学', 硕士: '大学', 博士: '大学' },
  ...{ 高中: '中学', 初中: '中学' },
}
export const schoolKindOf = (name: string): string => OTHER_NAMES[name.trim()] ?? name.trim()

export interface FoundSchool {
  name: string
  address: string
}

/** The schools of a kind whose name contains the keyword; undefined after an error. */
export async function findSchools(kind: string, keyword: string): Promise<FoundSchool[] | undefined> {
  if (kind === '大学') return (await findColleges(keyword))?.map((name) => ({ name, address: '' }))
  const found = await searchMap(kind, keyword)
  const isRetried = found?.length === 0 && SUFFIXES.includes(kind) && !keyword.endsWith(kind)
  return isRetried ? searchMap(kind, keyword + kind) : found
}

async function searchMap(kind: string, keywords: string): Promise<FoundSchool[] | undefined> {
  const answer = await askMap<MapPlacesAnswer>('place/text', {
    ...{ keywords, types: [ALL_SCHOOLS, CATEGORIES[kind]].filter(Boolean).join('|') },
    ...{ offset: '100', page: '1', extensions: 'base' },
  })
  if (answer?.status !== '1') return undefined
  return (answer.pois ?? [])
    .map(({ name, address }) => ({ name: text(name), address: text(address) }))
    .filter(({ name }) => name)
}
