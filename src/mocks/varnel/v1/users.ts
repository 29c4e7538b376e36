import { avatar, textOf } from '../../samples'

const SUFFIXES = ['同学', '的邻居', '爱好者']
const SCHOOLS = ['长沙第一中学', '湖南大学']

const person = (keyword: string, index: number) => {
  const username = `${keyword}${SUFFIXES[index]!}`
  return {
    user: {
      ...{ id: `recommend_user_${index + 1}`, username, avatar: avatar(index), phone: '138****0000' },
      ...{ desc: '喜欢散步和做饭', is_real_name: true, real_name: username, gender: index % 2 ? 2 : 1 },
    },
    location: {
      ...{ id: `loc_${index}`, country: '中国', province: '湖南省', city: '长沙市', district: '岳麓区' },
      name: '岳麓山',
    },
    schools: SCHOOLS.slice(0, (index % 2) + 1).map((name) => ({
      ...{ name, stage: name.endsWith('大学') ? 4 : 3, major: '中文', start_at: '2016', end_at: '2020' },
      experience: `在${name}读了中文`,
    })),
    text: `和你一样关注${keyword}`,
    ...{ is_follow: index === 0, is_fan: index === 1, is_mutual: false },
  }
}

export default ({ keyword, cursor, biz = 1 }: Record<string, unknown>) => {
  const wanted = textOf(keyword)
  if (!wanted && biz !== 1) return { users: [], next_cursor: '' }
  const users = SUFFIXES.map((_, index) => person(wanted || '推荐', index))
  return cursor
    ? { users: users.slice(2), next_cursor: '' }
    : { users: users.slice(0, 2), next_cursor: 'users_page_2' }
}
