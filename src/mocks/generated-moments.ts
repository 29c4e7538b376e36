import { ago, avatar, picture, sampleClip } from './samples'

interface About {
  city?: string
  topicId?: string
  topicName?: string
}

const TITLES = {
  video: '一段很长很长的视频标题，'.repeat(8),
  photos: '一段很长很长的图文标题，'.repeat(8),
}

const FILLER = '今天沿着江边走了很久，风把云吹得很低，路灯一盏一盏亮起来。'.repeat(4)

/** Stories for the feeds, with longer titles and names than any layout expects. */
export function generateMockMoments(count: number, { city, topicId, topicName }: About = {}) {
  return Array.from({ length: count }, (_, index) => {
    const isVideo = Math.random() > 0.3
    const isInChangsha = city ? city === '长沙' : Math.random() > 0.5
    const place = isInChangsha ? '长沙市岳麓区某某街道' : '北京市朝阳区某某街道'
    return {
      id: `moment_${topicId || city || 'all'}_${index}`,
      title: isVideo ? TITLES.video : TITLES.photos,
      content: `${topicName ? `#${topicName} ` : ''}${city ? `[${city}] ` : ''}${FILLER} ${index}`,
      media: isVideo
        ? { videos: [{ url: sampleClip, cover_url: picture(index) }] }
        : { image_urls: [picture(index), picture(index + 1)] },
      location: {
        id: `loc_${index}`,
        address: place,
        city: isInChangsha ? '长沙' : '北京',
        province: isInChangsha ? '湖南' : '北京',
      },
      user: {
        id: `user_${index % 5}`,
        username: '一个名字比任何一行都要长得多的测试用户',
        avatar: avatar(index),
        gender: index % 2 ? 2 : 1,
      },
      like_count: String(Math.floor(1000 * Math.random())),
      comment_count: String(Math.floor(100 * Math.random())),
      collect_count: String(Math.floor(50 * Math.random())),
      is_like: Math.random() > 0.5,
      is_collect: Math.random() > 0.8,
      created_at: ago(3600 * index),
      published_at: ago(3600 * index),
      ...(topicId && { topics: [{ id: topicId, name: topicName ?? `#${topicId}` }] }),
    }
  })
}
