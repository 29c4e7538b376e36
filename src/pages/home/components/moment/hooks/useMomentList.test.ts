import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { effectScope } from 'vue'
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
  const { items, featuredMoments, put } = effectScope().run(useMomentList)!
  await expect.poll(() => items.value).toEqual(moments)

  const edited = readMoment({ id: 'a', title: '回家', is_featured: true })
  const added = readMoment({ id: 'c' })
  put(edited)
  put(added)
  expect(items.value).toEqual([added, edited, moments[1]])
  expect(featuredMoments.value).toEqual([edited])
  // Offline the next start can show only this.
  expect(readHomeMomentListCache('42')?.moments).toEqual([edited, moments[1]])
})
