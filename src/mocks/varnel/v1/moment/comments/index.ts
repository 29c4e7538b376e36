import { ago, avatar } from '../../../../samples'

interface Comment {
  id: string
  seconds: number
  child_count?: string
  like_count?: string
  is_like?: boolean
  parent_id?: string
}

const author = (id: string) => {
  const number = Number(id.split('_').at(-1))
  return { id: `user_${number}`, username: `朋友${number}`, avatar: avatar(number) }
}

const comment = ({ id, seconds, ...details }: Comment) => ({
  ...{
    id,
    moment_id: '1',
    content: `第 ${id.replace('comment_', '').replace('_', '.')} 条评论`,
    user: author(id),
  },
  ...{ created_at: ago(seconds), like_count: '0', is_like: false },
  ...details,
})
const reply = (number: number, seconds: number) =>
  comment({ id: `comment_1_${number}`, seconds, parent_id: 'comment_1' })

const firstComments = () => [
  {
    ...comment({ id: 'comment_1', seconds: 7200, child_count: '10', like_count: '15', is_like: true }),
    child_comments: {
      comments: [{ ...reply(1, 3600), reply_user: { id: 'user_2', username: '朋友2' } }, reply(2, 3000)],
      next_cursor: 'cursor_child_2',
    },
  },
  ...[2, 4, 5, 6].map((number, index) =>
    comment({ id: `comment_${number}`, seconds: [10_800, 18_000, 25_000, 30_000][index]!, child_count: '0' }),
  ),
]

export default ({ parent_id, cursor }: Record<string, unknown>) => {
  if (parent_id && parent_id !== 'comment_1') return { comments: [], next_cursor: '' }
  if (parent_id && cursor === 'cursor_child_2')
    return { comments: [reply(3, 100), reply(4, 50)], next_cursor: '' }
  if (parent_id) return { comments: [reply(1, 200), reply(2, 150)], next_cursor: 'cursor_child_2' }
  if (cursor === 'cursor_comment_2')
    return { comments: [comment({ id: 'comment_3', seconds: 15_000, child_count: '0' })], next_cursor: '' }
  return { comments: firstComments(), next_cursor: cursor ? '' : 'cursor_comment_2' }
}
