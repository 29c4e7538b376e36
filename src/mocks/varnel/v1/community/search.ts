import { ago, avatar, picture, textOf } from '../../../samples'

const GENDERS = ['GENDER_MALE', 'GENDER_FEMALE', 'GENDER_UNKNOWN']

const topicsFor = (keyword: string) =>
  [1, 2, 3].map((number) => ({
    id: `topic_keyword_${number}`,
    name: `# ${keyword}${number}`,
    desc: `关于${keyword}的一切`,
    ...{ read_count: String(number * 1200), moment_count: String(number * 30), created_at: ago(0) },
    ...{ image_url: picture(number), icon_url: picture(number) },
    ...{ is_follow: number === 1, has_new: number !== 1 },
  }))

const usersFor = (keyword: string) =>
  GENDERS.map((gender, index) => ({
    ...{ id: `user_search_${index + 1}`, username: `${keyword}用户${index + 1}`, desc: `我也喜欢${keyword}` },
    ...{ gender, avatar: avatar(index), phone: '138****0000' },
    ...{ is_real_name: true, real_name: `${keyword}用户${index + 1}` },
  }))

const momentsFor = (keyword: string) =>
  [1, 2].map((number) => ({
    id: `moment_search_${number}`,
    title: `${keyword}的一天`,
    content: `关于${keyword}，我想说的有很多。`,
    ai_summary: `一段关于${keyword}的记录`,
    media: { image_urls: [picture(number), picture(number + 1)], videos: [] },
    location: {
      ...{ id: `loc_${number}`, name: '岳麓山', address: '登高路58号', country: '中国', province: '湖南省' },
      ...{ city: '长沙市', district: '岳麓区', street: '岳麓街道', lat: '28.183333', lng: '112.933333' },
      adcode: '430104',
    },
    tags: ['日常', '散步'].map((name, index) => ({ id: `tag_${index + 1}`, name, is_inherit: false })),
    ...{ is_public: true, is_featured: false, is_follow: false, is_like: number === 1, is_collect: false },
    ...{ like_count: '12', comment_count: '3', collect_count: '1', read_count: '90' },
    user: { id: `user_search_${number}`, username: `${keyword}用户${number}`, avatar: avatar(number) },
    ...{ created_at: ago(0), published_at: ago(0) },
    topics: topicsFor('散步').slice(0, 3 - number),
  }))

const TYPES: Record<string, 'moments' | 'topics' | 'users' | undefined> = {
  EVENT_TYPE_USER: 'users',
  EVENT_TYPE_TOPIC: 'topics',
  EVENT_TYPE_STORY: 'moments',
  EVENT_TYPE_MOMENT: 'moments',
}

export default ({ keyword, event_type = 'EVENT_TYPE_UNKNOWN', cursor }: Record<string, unknown>) => {
  const wanted = textOf(keyword)
  const only = TYPES[String(event_type)]
  const isNextPage = !only && Boolean(cursor)
  const has = (kind: typeof only) => (only ? only === kind : !cursor)
  const moments = isNextPage ? momentsFor(wanted).slice(1) : has('moments') ? momentsFor(wanted) : []
  return {
    event_type,
    moments: { moments, next_cursor: only || cursor ? '' : 'community_search_page_2' },
    topics: has('topics') ? topicsFor(wanted) : [],
    users: has('users') ? usersFor(wanted) : [],
  }
}
