import { optional } from '../answers'
import {
  buildCacheScope,
  changeCachesByPrefix,
  clearCacheByPrefix,
  readScopedCache,
  writeScopedCache,
} from '../cache-scope'
import type { KeyDayListQuery } from './calls'
import { type KeyDayCategory, type KeyDayListPage, readCategories, readKeyDayListPage } from './records'

/** Caches for the key-day tab: the categories, and the first page of each list. */
const categoriesKey = (userId: string) => `varnel:key_day:categories:${buildCacheScope(userId)}` as const
const listPrefix = (userId: string) => `varnel:key_day:list:${buildCacheScope(userId)}:` as const
const listKey = (userId: string, { categoryId, isPrivate }: KeyDayListQuery) =>
  `${listPrefix(userId)}${isPrivate ? 1 : 0}:${categoryId || '__default__'}` as const

export const readKeyDayCategoriesCache = (userId: string): KeyDayCategory[] | undefined =>
  optional(readCategories)(readScopedCache(categoriesKey(userId), userId))

export const writeKeyDayCategoriesCache = (userId: string, categories: KeyDayCategory[]): void =>
  writeScopedCache(categoriesKey(userId), userId, categories)

export const readKeyDayListCache = (userId: string, query: KeyDayListQuery): KeyDayListPage | undefined =>
  optional(readKeyDayListPage)(readScopedCache(listKey(userId, query), userId))

export const writeKeyDayListCache = (userId: string, query: KeyDayListQuery, page: KeyDayListPage): void =>
  writeScopedCache(listKey(userId, query), userId, page)

/** After every change on the service that can move key days between lists. */
export function clearKeyDayListCaches(userId: string): void {
  if (userId) clearCacheByPrefix(listPrefix(userId))
}

export function removeKeyDayFromListCaches(userId: string, id: string): void {
  if (!userId || !id) return
  changeCachesByPrefix(listPrefix(userId), (stored) => {
    const page = readKeyDayListPage(stored)
    return { ...page, keyDays: page.keyDays.filter((keyDay) => keyDay.id !== id) }
  })
}
