import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { effectScope } from 'vue'
import { pause } from '@/kit/pause'
import { useUserStore } from '@/store/modules/user'
import { service, startService } from '@/testing/pages'
import { readHomeMomentListCache } from '@/utils/moment/home-page-cache'
import { readMoment } from '@/utils/moment/records'
import { useMomentList } from './useMomentList'

test('a moment from another page replaces the one in the list, or is added at the top', async () => {
  setActivePinia(createPinia())
  useUserStore().setToken('token')
  useUserStore().setUserInfo({ id: '42' })
  const moments = [{ id: 'a', location: { name: '海边' } }, { id: 'b' }].map(readMoment)
  startService()
  service.answers = { home_page: { personal_moments: { moments } } }
  const { items, featuredMoments, put, remove, renew } = effectScope().run(useMomentList)!
  await expect.poll(() => items.value).toEqual(moments)

  const edited = readMoment({ id: 'a', title: '回家', is_featured: true })
  const added = readMoment({ id: 'c' })
  put(edited)
  put(added)
  expect(items.value).toEqual([added, edited, moments[1]])
  expect(featuredMoments.value).toEqual([edited])
  // Offline the next start can show only this.
  expect(readHomeMomentListCache('42')?.moments).toEqual([added, edited, moments[1]])

  // An answer that was asked for before doesn't bring back what was deleted.
  service.answers.home_page = pause(200).then(() => ({ personal_moments: { moments } }))
  const renewal = renew()
  await pause(50)
  remove('b')
  await renewal
  expect(readHomeMomentListCache('42')?.moments.map(({ id }) => id)).toEqual(['a'])
})

test('an edited moment goes where its new time and tags belong, and the rows below the first page stay', async () => {
  setActivePinia(createPinia())
  useUserStore().setToken('token')
  useUserStore().setUserInfo({ id: '43' })
  const [family, all] = [
    { id: 'family', name: '家人' },
    { id: 'all', name: '全部' },
  ]
  const moments = Array.from({ length: 20 }, (_, index) =>
    readMoment({ id: `${index}`, moment_time: 100 - index, tags: [family] }),
  )
  const [first, second] = [moments.slice(0, 10), moments.slice(10)]
  startService()
  service.answers = {
    home_page: { moment_tags: [all, family], personal_moments: { moments: first, next_cursor: 'second' } },
    moments: { moments: first, next_cursor: 'second' },
  }
  const { items, chooseTag, loadMore, put, renew } = effectScope().run(useMomentList)!
  await expect.poll(() => items.value.length).toBe(10)
  chooseTag('family')
  await expect.poll(() => items.value.length).toBe(10)
  service.answers.moments = { moments: second, next_cursor: 'third' }
  await loadMore()
  const ids = () => items.value.map(({ id }) => id).join(' ')
  const order = '0 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19'
  expect(ids()).toBe(order)

  service.answers.moments = { moments: first, next_cursor: 'second' }
  put({ ...moments[15]!, title: '回家' })
  await renew()
  expect(ids()).toBe(order)
  expect(items.value[15]!.title).toBe('回家')
  put({ ...moments[15]!, moment_time: 88.5 })
  expect(ids()).toBe(order.replace(' 15', '').replace('11', '11 15'))
  put({ ...moments[15]!, tags: [] })
  put({ ...moments[16]!, moment_time: 1 })
  expect(ids()).toBe(order.replace(' 15 16', ''))

  // Without a line another tag shows only what is stored.
  put({ ...moments[3]!, tags: [] })
  const stored = (tagId?: string) => readHomeMomentListCache('43', { tagId })?.moments.map(({ id }) => id)
  expect([stored()?.includes('3'), stored('family')?.includes('3')]).toEqual([true, false])
})
