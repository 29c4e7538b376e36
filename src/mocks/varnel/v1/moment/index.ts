import { avatar, picture, sampleClip } from '../../../samples'

/** In the flat shape of an older service, whatever id is asked for. */
export default {
  moment: {
    ...{ id: '1', type: 1, title: '海边的一天', content: '风很大，浪也很大。我们捡了一袋贝壳。' },
    image_urls: [picture(1), picture(2), picture(3)],
    video: { url: sampleClip, cover_url: picture(1) },
    location: { id: 'loc_1', address: '深圳市大鹏新区' },
    tags: ['日常', '旅行', '家人'].map((name, index) => ({ id: String(index + 1), name })),
    ...{ is_public: true, like_count: '128', comment_count: '45', collect_count: '32' },
    ...{ is_like: true, is_collect: false },
    user: { id: 'user_1', username: '小海', avatar: avatar(1), desc: '住在海边' },
    ...{ created_at: '2026-03-17 10:00:00', published_at: '2026-03-17 10:05:00' },
  },
}
