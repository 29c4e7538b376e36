import { AI_IMAGE_STATUS, type AssistantCalls } from '../../contract/moments'
import { newId } from '../records/secrets'
import { articleAt } from './articles'
import { call, type Handlers } from './call'
import { id, text, textUpTo } from './forms'
import { objectAt, putPicture } from './objects'
import { requireVault } from './rights'

const LONGEST_TITLE = 20
const PAINTING_SECONDS = 3
const PAINTINGS = ['rainbow', 'lighthouse', 'cherry-blossom', 'terraces', 'autumn-moon']

const titleOf = (content: string) =>
  /[^\s，。！？；：、…,.!?;:]+/u.exec(content)?.[0].slice(0, LONGEST_TITLE) ?? ''

/** What the app lets a machine do with a text or a picture. A test may set each outcome. */
export const assistant: Handlers<AssistantCalls> = {
  'ai/title/generate': call({ content: text }, ({ content }, { backend }) => ({
    title: backend.controls.nextOutcome('title') ?? titleOf(content),
  })),

  'ai/image/generate/submit': call({ content: text }, (_, { state, user, now }) => ({
    task_id: state.imageTasks.add({ id: newId(), owner: user.id, created_at: now }).id,
  })),

  'ai/image/generate/status': call({ task_id: id }, ({ task_id }, caller) => {
    const { backend, state, user, now } = caller
    const task = caller.own(state.imageTasks, task_id)
    if (now < task.created_at + PAINTING_SECONDS) return { status: AI_IMAGE_STATUS.PROCESSING, image_url: '' }
    const picture = PAINTINGS[parseInt(task_id, 16) % PAINTINGS.length]!
    const image_url = putPicture(state, backend, user.id, picture)
    const status = backend.controls.nextOutcome('image') ?? AI_IMAGE_STATUS.COMPLETED
    return { status, image_url }
  }),

  import_link: call({ link: textUpTo(500) }, ({ link }, { backend }) => ({
    content: backend.controls.nextOutcome('link') ?? articleAt(backend, link.trim()),
  })),

  ocr: call({ image_url: id }, ({ image_url }, caller) => {
    const { backend, user } = caller
    const object = objectAt(backend, image_url)
    const own = object?.owner === user.id ? object : undefined
    if (own?.is_vault) requireVault(caller)
    return { content: backend.controls.nextOutcome('ocr') ?? own?.text ?? '' }
  }),
}
