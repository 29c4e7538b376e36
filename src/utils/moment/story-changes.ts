import { NOT_FOUND } from '@contract/envelope'
import { bus } from '@/kit/bus'
import { optimisticUpdate } from '@/utils/optimistic-update'
import { collectMoment, likeMoment } from './calls'
import type { Moment } from './records'
import { removeAllCopies } from './story-cache'

/** A change of a story that the feeds apply without loading again. */
interface StoryFeedPatch {
  action: 'create' | 'update' | 'delete'
  id: string
  /** The whole story after the change. */
  moment?: Moment
}

declare module '@/kit/bus' {
  interface BusEvents {
    momentDeleted: { id: string }
    momentTagsChanged: void
    refreshFeaturedList: void
    refreshStoryList: void
    storyFeedMomentPatched: StoryFeedPatch
    updateShortNote: Moment
    /** Something of a story has changed, wherever it is shown. */
    storyValuesChanged: { id: string; values: Partial<Moment> }
    /** A comment was sent (1) or deleted (-1) by a page that doesn't know the story's present count. */
    storyCommentsCounted: { id: string; difference: number }
    /** The service has taken a like or a collection, or its end. */
    storyReactionSaved: { id: string; values: Partial<Moment> }
  }
}

/** Takes a story out of everything that shows it: its author has deleted it, or keeps it to himself now. */
export function announceGone(id: string): void {
  removeAllCopies(id)
  bus.emit('momentDeleted', { id })
  bus.emit('storyFeedMomentPatched', { action: 'delete', id })
}

/** Likes or unlikes a story. Everything that shows it follows at once, and goes back if the service refuses. */
export const toggleLike = ({ id, is_like, like_count }: Moment) =>
  react(id, { is_like, like_count }, { is_like: !is_like, like_count: like_count + (is_like ? -1 : 1) }, () =>
    likeMoment(id, !is_like),
  )

export const toggleCollect = ({ id, is_collect, collect_count }: Moment) =>
  react(
    id,
    { is_collect, collect_count },
    { is_collect: !is_collect, collect_count: collect_count + (is_collect ? -1 : 1) },
    () => collectMoment(id, !is_collect),
  )

async function react(
  id: string,
  before: Partial<Moment>,
  after: Partial<Moment>,
  ask: () => ReturnType<typeof likeMoment | typeof collectMoment>,
): Promise<void> {
  if (!id) return
  const announce = (values: Partial<Moment>) => bus.emit('storyValuesChanged', { id, values })
  const answer = await optimisticUpdate(
    `${Object.keys(after)} ${id}`,
    (isOn) => announce(isOn ? after : before),
    async () => {
      const [error, values] = await ask()
      if (error?.code === NOT_FOUND) announceGone(id)
      return error ? false : (values ?? {})
    },
  )
  const known = Object.entries(answer || {}).filter(([, value]) => value !== undefined)
  if (!answer) return
  announce(Object.fromEntries(known))
  bus.emit('storyReactionSaved', { id, values: { ...after, ...Object.fromEntries(known) } })
}

interface StoryRows {
  change: (apply: (stories: Moment[]) => Moment[]) => void
  /** New public stories go to the top. */
  takesNew?: boolean
}

/** Keeps the shown stories up to date with what happens to them elsewhere. `change` is that of a paged list. */
export function followStoryChanges({ change, takesNew = false }: StoryRows): void {
  const patch = (isMeant: (story: Moment) => boolean, valuesOf: (story: Moment) => Partial<Moment>) =>
    change((stories) => stories.map((story) => (isMeant(story) ? { ...story, ...valuesOf(story) } : story)))
  const remove = (id: string) => change((stories) => stories.filter((story) => story.id !== id))

  bus.on('storyValuesChanged', ({ id, values }) =>
    patch(
      (story) => story.id === id,
      () => values,
    ),
  )
  bus.on('storyCommentsCounted', ({ id, difference }) =>
    patch(
      (story) => story.id === id,
      ({ comment_count }) => ({ comment_count: Math.max(0, comment_count + difference) }),
    ),
  )
  bus.on('userFollowChanged', ({ userId, isFollowed }) =>
    patch(
      ({ user }) => user.id === userId,
      ({ is_fan }) => ({ is_follow: isFollowed, is_mutual: isFollowed && is_fan }),
    ),
  )
  bus.on('topicFollowChanged', ({ topicId, isFollowed: is_follow }) =>
    patch(
      ({ topics }) => topics.some(({ id }) => id === topicId),
      ({ topics }) => ({
        topics: topics.map((topic) => (topic.id === topicId ? { ...topic, is_follow } : topic)),
      }),
    ),
  )
  bus.on('momentDeleted', ({ id }) => remove(id))
  bus.on('storyFeedMomentPatched', ({ action, id, moment }) => {
    if (action === 'delete') remove(id)
    else if (!moment) return
    else if (action === 'create' && takesNew)
      change((stories) => [moment, ...stories.filter((story) => story.id !== id)])
    else
      patch(
        (story) => story.id === id,
        () => moment,
      )
  })
}
