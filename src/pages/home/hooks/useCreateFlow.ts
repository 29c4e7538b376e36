import type { CreateKind } from '@/components/CustomTabBar/index.vue'
import type { HomeTabKey } from '@/hooks/useTabLifecycle'
import { useThisPage } from '@/hooks/useThisPage'
import { useUserStore } from '@/store/modules/user'
import type { EditorMediaItem } from '@/utils/moment'
import { findMomentEditorDraft } from '@/utils/moment/editor-draft'
import { guardedNavigateTo, pageUrl } from '@/utils/navigation'
import type { Pane } from '../panes'

/** The add button of the tab bar: creates a key day on its own tab, and a moment on the others. */
export function useCreateFlow(panes: Partial<Record<HomeTabKey, Pane>>) {
  const user = useUserStore()
  const page = useThisPage()

  function createKeyDay() {
    const category = panes.keyDay?.getCurrentCategoryContext?.()
    const isPrivate = panes.keyDay?.getIsPrivateMode?.() ? 1 : 0
    guardedNavigateTo({
      url: pageUrl('pages/keyday-v3/create/index', { ...category, isPrivate }),
      animationType: 'slide-in-bottom',
      animationDuration: 200,
    })
  }

  function openMomentEditor(tab: HomeTabKey, entryMode: CreateKind, initialMedia: EditorMediaItem[] = []) {
    const isStory = tab === 'story'
    const tagId = isStory ? undefined : panes.moment?.getCurrentCategoryId?.()
    // After the picker the app may be locked: the photos wait for the proof.
    page.leave(guardedNavigateTo, {
      url: pageUrl('pages/moment-editor/index', { isPublic: Number(isStory), entryMode, tagId }),
      // After the phone's picker another movement would be one too many.
      animationType: entryMode === 'text' ? 'slide-in-bottom' : 'none',
      animationDuration: 200,
      success: ({ eventChannel }) => {
        if (initialMedia.length) eventChannel.emit('moment-editor:init', { initialMedia })
      },
    })
  }

  /** An unfinished moment with photos is continued first: new photos would take its place. */
  async function createFromPhotos(tab: HomeTabKey, source: 'album' | 'camera') {
    const { draft } = findMomentEditorDraft(tab === 'story', true, user.userInfo?.id ?? '')
    if (draft) return openMomentEditor(tab, source)
    // The start doesn't need it.
    const { pickMomentMedia } = await import('@/hooks/upload/pickMomentMedia')
    const media = await pickMomentMedia(source)
    if (media.length) openMomentEditor(tab, source, media)
  }

  return async function startCreateFlow(tab: HomeTabKey, kind: CreateKind = 'text') {
    if (tab === 'keyDay') createKeyDay()
    else if (kind === 'text') openMomentEditor(tab, kind)
    else await createFromPhotos(tab, kind)
  }
}
