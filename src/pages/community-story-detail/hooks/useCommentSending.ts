import { ref, shallowRef } from 'vue'
import { useUserStore } from '@/store/modules/user'
import {
  createMomentComment,
  fetchMomentComments,
  fetchWholeThread,
  type MomentReply,
  replyMomentComment,
  threadOf,
} from '@/utils/moment/comments'
import type { CallOptions } from '@/utils/request'
import { serverTimeOf } from '@/utils/request/server-time'
import { toastHelper } from '@/utils/toast'

const SECOND = 1000

/** The comment that the user writes. Text and target stay until it is sent, and it is sent once. */
export function useCommentSending(
  momentId: () => string,
  on: { sent: (target?: MomentReply) => void; gone: () => void },
) {
  const user = useUserStore()
  const text = ref('')
  /** Whose comment is answered; undefined for a comment on the story. */
  const replyTo = shallowRef<MomentReply>()
  const isSending = ref(false)
  /** A comment whose answer was lost: it may have arrived. */
  let unanswered: { content: string; target?: MomentReply; at: number } | undefined

  /** Undefined if that can't be found out. */
  async function hasArrived({
    content,
    target,
    at,
  }: NonNullable<typeof unanswered>): Promise<boolean | undefined> {
    let now = Date.now()
    const options: CallOptions = {
      isShowToast: true,
      onResponseMeta: ({ header }) => (now = serverTimeOf(header)),
    }
    const comments = target
      ? await fetchWholeThread(momentId(), threadOf(target), options)
      : (await fetchMomentComments(momentId(), '', options))[1]?.comments
    const sentAt = now - (performance.now() - at) - SECOND
    return comments?.some(
      (comment) =>
        comment.user.id === user.userInfo?.id &&
        comment.content === content &&
        comment.created_at * SECOND >= sentAt,
    )
  }
  /** Returns whether the service has the comment now. */
  async function deliver(content: string, target?: MomentReply): Promise<boolean> {
    if (unanswered?.content === content && unanswered.target?.id === target?.id) {
      const isThere = await hasArrived(unanswered)
      if (isThere !== false) return isThere ?? false
    }
    const at = performance.now()
    const [error] = await (target
      ? replyMomentComment(target.id, content)
      : createMomentComment(momentId(), content))
    unanswered = error?.code === 0 ? { content, target, at } : undefined
    // The story, or the comment, is gone.
    if (error?.code === 404) on.gone()
    return !error
  }
  /** Returns whether the composer can close: nothing else was begun meanwhile. */
  async function send(): Promise<boolean> {
    const sent = text.value
    const target = replyTo.value
    if (!sent.trim() || isSending.value) return false
    isSending.value = true
    const isSent = await deliver(sent.trim(), target)
    isSending.value = false
    if (!isSent) return false
    toastHelper.showToast({ title: '发送成功' })
    on.sent(target)
    if (text.value !== sent || replyTo.value?.id !== target?.id) return false
    text.value = ''
    replyTo.value = undefined
    return true
  }

  return { text, replyTo, isSending, send }
}
