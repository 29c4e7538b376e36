import { NOT_FOUND } from '@contract/envelope'
import { computed, reactive, shallowRef } from 'vue'
import { bus } from '@/kit/bus'
import { createMomentComment, type MomentReply, replyMomentComment } from '@/utils/moment/comments'
import { toastHelper } from '@/utils/toast'

interface Draft {
  text: string
  isSending?: boolean
}

/** Comments that were begun in this run, by story and target: the reader may go back to look something up. */
const drafts = reactive(new Map<string, Draft>())
bus.on('user:session-ended', () => drafts.clear())

/** The comment that the user writes. Its text stays with its target until it is sent, and it is sent once. */
export function useCommentSending(
  momentId: () => string,
  on: { sent: (target?: MomentReply) => void; gone: () => void },
) {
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

  /** The words become a comment on the story, unless one was begun there. */
  function stopReplying(): void {
    const draft = drafts.get(keyOf(replyTo.value))
    if (draft && !draft.isSending && !drafts.get(keyOf())?.text) {
      drafts.delete(keyOf(replyTo.value))
      drafts.set(keyOf(), draft)
    }
    replyTo.value = undefined
  }

  /** Returns whether the composer can close: nothing else was begun meanwhile. */
  async function send(): Promise<boolean> {
    const sent = text.value
    const target = replyTo.value
    const key = keyOf(target)
    if (!sent.trim() || isSending.value) return false
    change(key, { isSending: true })
    const [error] = await (target
      ? replyMomentComment(target.id, sent.trim())
      : createMomentComment(momentId(), sent.trim()))
    change(key, { isSending: false })
    // The story, or the comment, is gone.
    if (error?.code === NOT_FOUND) on.gone()
    if (error) return false
    toastHelper.showToast({ title: '发送成功' })
    const hasWrittenOn = drafts.get(key)?.text !== sent
    if (!hasWrittenOn) drafts.delete(key)
    on.sent(target)
    if (hasWrittenOn || replyTo.value?.id !== target?.id) return false
    replyTo.value = undefined
    return true
  }

  return { text, replyTo, isSending, stopReplying, send }
}
