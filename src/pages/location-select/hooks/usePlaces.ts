/*
 * Supplies the place list of the location page and turns a picked row into the location to store.
 * A search asks by keyword if there is one, else around the chosen place, else around the phone.
 * Each question resolves to places or to a problem text, and one function puts the answer into the
 * shared state. Address answers also record the area, which later narrows keyword searches and
 * completes the picked location.
 */
import type { SelectedLocation } from '@contract/places'
import { useDebounceFn } from '@vueuse/core'
import { computed, ref, shallowRef, watch } from 'vue'
import { openPermissionSettings } from '@/hooks/permission'
import { useThisPage } from '@/hooks/useThisPage'
import { position, runtimePosition } from '@/kit/location'
import { logger } from '@/kit/log'
import { wgs84ToGcj02 } from '@/utils/map'
import {
  type Area,
  buildSelectedLocation,
  fetchAddress,
  findPlaces,
  type PoiItem,
  type Point,
  readAddress,
  readPlaces,
} from '@/utils/region/places'
import { toastHelper } from '@/utils/toast'

const TYPING_PAUSE = 500
const log = logger('[Places]')
const OFFLINE = '网络请求失败'

type Answer = { places: PoiItem[] } | { problem: string }

/** Places around the phone, or around the chosen place; with a keyword those that the map finds. */
export function usePlaces() {
  const { isOpen } = useThisPage()
  const chosen = shallowRef<SelectedLocation>()
  const keyword = ref('')
  const places = shallowRef<PoiItem[]>([])
  const isLoading = ref(false)
  const problem = ref('')
  /** The last one that the map has described, also if its places came too late to be shown. */
  let area: Area | undefined
  // Describes the list on show, not the keyword, which may have changed since that list arrived.
  let areSearched = false
  let newest = 0

  /** Only the newest question changes the list. */
  async function show(question: Promise<Answer>, isSearch = false): Promise<void> {
    // If question 2 starts while 1 is pending, answer 1 finds newest at 2 and is dropped. It
    // leaves isLoading alone too, as that now belongs to question 2.
    const order = ++newest
    isLoading.value = true
    problem.value = ''
    const answer = await question
    if (order !== newest) return
    isLoading.value = false
    // The previous places stay in the list beside the problem text.
    if ('problem' in answer) return void (problem.value = answer.problem)
    places.value = answer.places
    areSearched = isSearch
  }

  async function around(point: Point): Promise<Answer> {
    const answer = await fetchAddress(point)
    if (!answer) return { problem: OFFLINE }
    if (answer.status !== '1') return { problem: '获取位置信息失败' }
    const found = readAddress(answer.regeocode)
    area = found.component
    return found
  }

  async function aroundPhone(): Promise<Answer> {
    try {
      const { longitude, latitude } = await locate()
      // The phone reports WGS-84 but the map is asked in GCJ-02. The coordinates of a chosen place
      // are passed on unconverted.
      return await around(wgs84ToGcj02(longitude, latitude))
    } catch (error) {
      const { message } = error as Error
      log.warn('the phone cannot be located:', message)
      // Not awaited, so the problem shows while the dialog is still open.
      void offerSettings()
      return { problem: `定位失败：${describeLocationError(message)}` }
    }
  }

  async function offerSettings(): Promise<void> {
    if (!isOpen()) return
    const { confirm } = await toastHelper.showModal({
      title: '定位失败',
      content: '请确认已开启系统定位服务，并允许当前应用访问位置信息。',
      confirmText: '去设置',
      cancelText: '取消',
    })
    if (confirm) openPermissionSettings()
  }

  async function withKeyword(wanted: string): Promise<Answer> {
    const answer = await findPlaces(wanted, area?.city || area?.province || '')
    if (!answer) return { problem: OFFLINE }
    return answer.status === '1' ? { places: readPlaces(answer) } : { problem: '搜索失败' }
  }

  function search(): void {
    // Without a chosen place both numbers are NaN, which is falsy like 0, so the search falls back
    // to the phone.
    const point = { lng: Number(chosen.value?.lng), lat: Number(chosen.value?.lat) }
    if (keyword.value.trim()) void show(withKeyword(keyword.value), true)
    else void show(point.lng && point.lat ? around(point) : aroundPhone())
  }

  /** With the place that was chosen before. */
  function begin(location?: SelectedLocation): void {
    chosen.value = location
    search()
  }

  // Clearing the keyword brings back the nearby places at once; typing waits for a pause of 500
  // ms.
  watch(keyword, (now) => (now ? searchLater() : search()))
  // The keyword is checked again because a pending call still fires after the field was cleared,
  // and would repeat the nearby search.
  const searchLater = useDebounceFn(() => keyword.value && search(), TYPING_PAUSE)

  /** The list, after the place that is chosen already. */
  const rows = computed(() => {
    const listed = places.value
    const { id, name, address = '' } = chosen.value ?? {}
    // A chosen place that is listed already keeps its position and isn't shown twice.
    if (!id || !name || listed.some((place) => place.id === id)) return listed
    return [{ id, name, address, distance: '' }, ...listed]
  })

  // Expects an id from the rows: one that isn't among the places can only be the chosen place put
  // before them.
  function locationOf(id: string): SelectedLocation {
    const place = places.value.find((place) => place.id === id)
    if (!place) return chosen.value!
    // The street is one of the area around the phone.
    return buildSelectedLocation(place, areSearched && area ? { ...area, township: '' } : area)
  }

  return { chosen, keyword, places, rows, isLoading, problem, begin, search, locationOf }
}

/**
 * Decides both whether the second source is tried and which text the user sees.
 */
const REFUSED = /auth deny|permission denied/

/** The second source would ask a user who has refused once more. */
const locate = () =>
  position().catch((error: Error) => {
    if (REFUSED.test(error.message)) throw error
    return runtimePosition()
  })

/**
 * An unrecognised message is shown as it is, and an empty one becomes a general text.
 */
function describeLocationError(message: string): string {
  if (REFUSED.test(message)) return '定位权限未开启，请在系统设置中允许访问位置信息'
  return message.includes('system not open location')
    ? '系统定位服务未开启，请先打开系统定位开关'
    : message || '定位失败'
}
