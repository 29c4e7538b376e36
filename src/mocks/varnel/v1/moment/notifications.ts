import { avatar, picture } from '../../../samples'

const ACTIONS = ['回复了你的评论：说得真好', '赞了你的评论', '赞了你的故事', '回复了你的评论：下次一起去']
const day = (time: string) => Date.parse(`2026-01-20T${time}+08:00`) / 1000

/** Every page is the same one, and none is the last. */
export default () => ({
  messages: ACTIONS.map((content, index) => ({
    id: `msg_${index + 1}`,
    sender: { id: `user_${index}`, username: `朋友${index + 1}`, avatar: avatar(index) },
    content,
    resource: { content: '今天风很大', ...(index < 3 && { cover: { image_url: picture(index) } }) },
    created_at: index ? day(`1${index}:30:00`) : Math.floor(Date.now() / 1000) - 3600,
  })),
  next_cursor: '1',
})
