import { NOT_FOUND } from '@contract/envelope'
import { usePagedList } from '@/hooks/list/usePagedList'
import {
  deleteMomentComment,
  fetchMomentComments,
  fetchReplies,
  fetchWholeThread,
  likeMomentComment,
  type MomentComment,
  type MomentReply,
} from '@/utils/moment/comments'
import { optimisticUpdate } from '@/utils/optimistic-update'
import { toastHelper } from '@/utils/toast'

/** The comments under a story, each with its replies. */
export function useComments(
  momentId: () => string,
  on: { count: (difference: number) => void; gone: () => void },
) {
  const list = usePagedList<MomentComment, string>({
    query: () => momentId() || undefined,
    async fetch({ cursor, query, signal }) {
      const [error, page] = await fetchMomentComments(query, cursor, { signal, isShowToast: false })
      // Of a story that is gone: the page says so itself.
      if (error?.code === NOT_FOUND) return { items: [] }
      return page && { items: page.comments, next: page.next_cursor }
    },
  })

  /** Changes a comment or a reply, wherever it stands. */
  function patch(id: string, values: Partial<MomentReply>): void {
    const patched = <Comment extends MomentReply>(comment: Comment): Comment =>
      comment.id === id ? { ...comment, ...values } : comment
    list.change((comments) =>
      comments.map((comment) => {
        const { child_comments } = comment
        const replies = child_comments.comments.map(patched)
        return { ...patched(comment), child_comments: { ...child_comments, comments: replies } }
      }),
    )
  }

  const changeReplies = (id: string, change: (page: MomentComment['child_comments']) => typeof page) =>
    list.change((comments) =>
      comments.map((comment) =>
        comment.id === id ? { ...comment, child_comments: change(comment.child_comments) } : comment,
      ),
    )

  const loadingThreads = new Set<string>()
  async function loadReplies({ id, child_comments: { next_cursor: cursor } }: MomentComment): Promise<void> {
    if (loadingThreads.has(id)) return
    loadingThreads.add(id)
    const [, page] = await fetchReplies({ moment_id: momentId(), parent_id: id, cursor })
    loadingThreads.delete(id)
    if (!page) return
    changeReplies(id, ({ comments }) => {
      const known = comments.map((reply) => reply.id)
      const added = page.comments.filter((reply) => !known.includes(reply.id))
      return { comments: [...comments, ...added], next_cursor: page.next_cursor }
    })
  }

  /** Shows a thread to its end, where a new reply stands. */
  async function showThread(id: string): Promise<void> {
    const replies = await fetchWholeThread(momentId(), id)
    if (replies) changeReplies(id, () => ({ comments: replies, next_cursor: '' }))
  }

  async function toggleLike({ id, is_like, like_count }: MomentReply): Promise<void> {
    const liked = { is_like: !is_like, like_count: like_count + (is_like ? -1 : 1) }
    const isDone = await optimisticUpdate(
      `comment ${id}`,
      (isOn) => patch(id, isOn ? liked : { is_like, like_count }),
      async () => {
        const [error] = await likeMomentComment(id, !is_like)
        if (error?.code === NOT_FOUND) on.gone()
        return !error
      },
    )
    if (isDone === false) toastHelper.showToast({ title: '操作失败' })
  }

  async function remove({ id }: MomentReply): Promise<void> {
    const { confirm } = await toastHelper.showModal({
      title: '提示',
      content: '确定要删除这条评论吗？',
    })
    if (!confirm) return
    const endLoading = toastHelper.showLoading('删除中')
    const isGone = await deleteMomentComment(id)
    endLoading()
    if (!isGone) return
    toastHelper.showToast({ title: '删除成功' })
    for (const comment of list.items.value)
      changeReplies(comment.id, (page) => ({
        ...page,
        comments: page.comments.filter((reply) => reply.id !== id),
      }))
    list.change((comments) => comments.filter((comment) => comment.id !== id))
    on.count(-1)
  }

  return { list, loadReplies, showThread, toggleLike, remove }
}
