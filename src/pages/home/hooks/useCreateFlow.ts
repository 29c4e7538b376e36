import type { CreateKind } from '@/components/CustomTabBar/index.vue'
import { pickUploadTasks } from '@/hooks/upload/pickUploadTasks'
import type { HomeTabKey } from '@/hooks/useTabLifecycle'
import { useUserStore } from '@/store/modules/user'
import type { EditorMediaItem } from '@/utils/moment'
import { hasMomentEditorDraftMedia, readMomentEditorDraft } from '@/utils/moment/editor-draft'
import { guardedNavigateTo, pageUrl } from '@/utils/navigation'
import { toastHelper } from '@/utils/toast'
import type { Pane } from '../panes'

const MAX_MEDIA = 9

/** The add button of the tab bar: creates a key day on its own tab, and a moment on the others. */
export function useCreateFlow(panes: Partial<Record<HomeTabKey, Pane>>) {
  const user = useUserStore()
  let isBusy = false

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
    const initialHasMedia = initialMedia.length > 0
    guardedNavigateTo({
      url: pageUrl('pages/moment-editor/index', {
        ...{ tab: isStory ? 'story' : 'moment', entryMode, tagId },
        initialHasMedia: Number(initialHasMedia),
      }),
      // After the phone's picker another movement would be one too many.
      animationType: entryMode === 'text' ? 'slide-in-bottom' : 'none',
      animationDuration: 200,
      success: ({ eventChannel }) => {
        if (initialHasMedia) eventChannel.emit('moment-editor:init', { initialHasMedia, initialMedia })
      },
    })
  }

  /** An unfinished moment with photos is continued first: new photos would take its place. */
  async function createFromPhotos(tab: HomeTabKey, source: 'album' | 'camera') {
    const draft = readMomentEditorDraft(tab === 'story', user.userInfo?.id ?? '')
    if (hasMomentEditorDraftMedia(draft)) return openMomentEditor(tab, source)
    const media = await pickUploadTasks({
      scene: 'moment',
      mediaTypes: ['image', 'video'],
      sourceType: source,
      maxCount: source === 'camera' ? 1 : MAX_MEDIA,
      maxVideoCount: 1,
      allowMixedSelection: false,
      isKms: false,
    })
    if (!media)
      toastHelper.showToast({ title: `当前环境暂不支持原生${source === 'camera' ? '拍摄' : '选图'}` })
    else if (media.length) openMomentEditor(tab, source, media as EditorMediaItem[])
  }

  return async function startCreateFlow(tab: HomeTabKey, kind: CreateKind = 'text') {
    if (isBusy) return
    isBusy = true
    try {
      if (tab === 'keyDay') createKeyDay()
      else if (kind === 'text') openMomentEditor(tab, kind)
      else await createFromPhotos(tab, kind)
    } finally {
      isBusy = false
    }
  }
}
