import { expect, test } from 'vitest'
import { formatHometown, readUserProfile, toSchoolForms, toUserInfo } from './profile'

const nowhere = { country: '', province: '', city: '', district: '', street: '' }

test.each([
  [{ province: '浙江省', city: '杭州市' }, '杭州'],
  [{ province: '浙江省', district: '上城区' }, '上城区'],
  [{ province: '浙江省' }, '浙江省'],
  [{ province: '北京市', city: '北京城区' }, '北京'],
  [{ city: '重庆郊县' }, '重庆'],
  [{ province: '湖北省', city: '省直辖县', district: '仙桃市' }, '仙桃'],
  [{}, ''],
])('the hometown of %o is "%s"', (place, hometown) => {
  expect(formatHometown({ ...nowhere, ...place })).toBe(hometown)
})

test('schools are counted by their place among those with a name', () => {
  const { profile } = readUserProfile({
    profile: { schools: [{ stage: 1 }, { name: ' 南头中学 ', stage: 2 }, { name: '深圳大学', stage: '4' }] },
  })
  expect(toSchoolForms(profile.schools).map((form) => Object.values(form).slice(0, 3))).toEqual([
    ['0', '南头中学', '中学'],
    ['1', '深圳大学', '大学'],
  ])
})

test('an answer with nothing in it is a profile without facts, and fans who are followed are mutual', () => {
  expect(toUserInfo(readUserProfile({}))).toMatchObject({
    id: '',
    hometown: '',
    school_badges: [],
    hobbies: [],
  })
  expect(readUserProfile({ is_follow: true, is_fan: true }).is_mutual).toBe(true)
  expect(readUserProfile({ is_follow: true, is_fan: true, is_mutual: false }).is_mutual).toBe(false)
})
