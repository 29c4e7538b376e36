import { computed, reactive, shallowRef } from 'vue'
import { bus } from '@/kit/bus'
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

interface Draft {
  text: string
  isSending?: boolean
  /** Sent, but the answer was lost: it may have arrived. */
  unanswered?: { content: string; at: number }
}

/** Comments that were begun in this run, by story and target: the reader may go back to look something up. */
const drafts = reactive(new Map<string, Draft>())
bus.on('user:session-ended', () => drafts.clear())

/** The comment that the user writes. Its text stays with its target until it is sent, and it is sent once. */
export function useCommentSending(
  momentId: () => string,
  on: { sent: (target?: MomentReply) => void; gone: () => void },
) {
  const user = useUserStore()
  /** Whose comment is answered; undefined for a comment on the story. */
  const replyTo = shallowRef<MomentReply>()
  const keyOf = (target?: MomentReply) => `${momentId()} ${target?.id ?? ''}`
  const text = computed({
    get: () => drafts.get(keyOf(replyTo.value))?.text ?? '',
    set: (value) => change(keyOf(replyTo.value), { text: value }),
  })

  /** Also on a page that was opened again meanwhile. */
  const isSending = computed(() => drafts.get(keyOf(replyTo.value))?.isSending ?? false)
  const change = (key: string, values: Partial<Draft>) =>
    void drafts.set(key, { text: '', ...drafts.get(key), ...values })

  /** Undefined if that can't be found out. */
  async function hasArrived(
    { content, at }: NonNullable<Draft['unanswered']>,
    target?: MomentReply,
  ): Promise<boolean | undefined> {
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
    const key = keyOf(target)
    const { unanswered } = drafts.get(key) ?? {}
    if (unanswered?.content === content) {
      const isThere = await hasArrived(unanswered, target)
      if (isThere !== false) return isThere ?? false
    }
    const at = performance.now()
    // The page can close before the answer.
    change(key, { unanswered: { content, at } })
    const [error] = await (target
      ? replyMomentComment(target.id, content)
      : createMomentComment(momentId(), content))
    if (error?.code !== 0) change(key, { unanswered: undefined })
    // The story, or the comment, is gone.
    if (error?.code === 404) on.gone()
    return !error
  }

  /** Returns whether the composer can close: nothing else was begun meanwhile. */
  async function send(): Promise<boolean> {
    const sent = text.value
    const target = replyTo.value
    const key = keyOf(target)
    if (!sent.trim() || isSending.value) return false
    change(key, { isSending: true })
    const isSent = await deliver(sent.trim(), target)
    change(key, { isSending: false })
    if (!isSent) return false
    toastHelper.showToast({ title: '发送成功' })
    const hasWrittenOn = drafts.get(key)?.text !== sent
    if (!hasWrittenOn) drafts.delete(key)
    on.sent(target)
    if (hasWrittenOn || replyTo.value?.id !== target?.id) return false
    replyTo.value = undefined
    return true
  }

  return { text, replyTo, isSending, send }
}
