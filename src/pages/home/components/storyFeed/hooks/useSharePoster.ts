import dayjs from 'dayjs'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { openPermissionSettings } from '@/hooks/permission'
import { useThisPage } from '@/hooks/useThisPage'
import { captureElement, loadPicture } from '@/kit/canvas'
import type { Target } from '@/kit/elements'
import { logger } from '@/kit/log'
import { saveToAlbum } from '@/kit/media'
import { useUserStore } from '@/store/modules/user'
import { originalAddress, pictureOfSize } from '@/utils/moment/media-address'
import { readShareStoryData } from '@/utils/moment/share-story'
import { maskPhone } from '@/utils/session/sign-in'
import { shorten } from '@/utils/text'
import { toastHelper } from '@/utils/toast'
import { drawSharePoster } from '../poster/draw-share-poster'
import { posterText } from '../poster/text'

/** Of the shorter side, in pixels: sharp in a third of the poster's width. */
const PICTURE_SIZE = 540
const CAPTURE_RATIO = 3
const MAX_SUMMARY = 80
const DEFAULT_NAME = 'Mivra用户'
const DEFAULT_AVATAR = '/static/logo.png'
const log = logger('[SharePoster]')

const small = (address: string) =>
  /^https?:/i.test(address) ? pictureOfSize(address, PICTURE_SIZE) : address

/** The story that the page was opened with, and its poster. */
export function useSharePoster() {
  const { userInfo } = useUserStore()
  const { isOpen, waitFor } = useThisPage()
  const data = readShareStoryData()
  const story = {
    title: data.title ?? '',
    date: data.date || dayjs().format('YYYY.MM.DD'),
    name:
      data.userName ||
      userInfo?.real_name ||
      userInfo?.username ||
      maskPhone(userInfo?.phone ?? '') ||
      DEFAULT_NAME,
    avatar: data.userAvatar || (!data.userName && userInfo?.avatar) || DEFAULT_AVATAR,
  }

  /** By their addresses. Those that could not be loaded are missing. */
  const pictures = shallowRef(new Map<string, ImageBitmap>())
  const isPreparingAssets = ref(false)
  const isCapturing = ref(false)
  const isBusy = computed(() => isPreparingAssets.value || isCapturing.value)

  const addresses = data.content.flatMap((block) =>
    block.type === 'image-grid' ? block.value.map(small) : [],
  )
  const avatarAddress = small(story.avatar)

  /** Until all pictures are there, the page shows those that it expects. */
  const blocks = computed(() =>
    data.content.map((block) =>
      block.type === 'text'
        ? block
        : {
            ...block,
            value: addresses.filter((address) => isPreparingAssets.value || pictures.value.has(address)),
          },
    ),
  )

  async function loadMissing(): Promise<void> {
    const missing = [avatarAddress, ...addresses].filter((address) => !pictures.value.has(address))
    await Promise.all(
      missing.map(async (address) => {
        const picture = await loadPicture(address).catch((error: Error) =>
          log.warn('a picture is left out:', originalAddress(address), error.message),
        )
        if (picture) pictures.value.set(address, picture)
      }),
    )
    pictures.value = new Map(pictures.value)
  }

  async function prepareShareAssets(): Promise<void> {
    isPreparingAssets.value = true
    await loadMissing()
    isPreparingAssets.value = false
  }
  void prepareShareAssets()
  onScopeDispose(() => pictures.value.forEach((picture) => picture.close()))

  /** Returns the new picture's path; '' while another is made, and after a failure, which the user is told. */
  async function make(picture: () => Promise<string>): Promise<string> {
    if (isBusy.value) return ''
    isCapturing.value = true
    const report = (error: Error) => log.error('Export poster failed:', error.message)
    const path = await waitFor('生成中...', picture().catch(report))
    isCapturing.value = false
    if (!path && isOpen()) toastHelper.showToast({ title: '生成图片失败' })
    return path ?? ''
  }

  const exportSharePoster = () => make(draw)

  async function draw(): Promise<string> {
    // The connection may be back.
    await loadMissing()
    return drawSharePoster({
      ...story,
      avatar: pictures.value.get(avatarAddress),
      blocks: data.content.map((block) =>
        block.type === 'text'
          ? posterText(block)
          : addresses.flatMap((address) => pictures.value.get(address) ?? []),
      ),
    })
  }

  const handleSavePoster = async () => savePosterToAlbum(await exportSharePoster())
  /** Saves the card as the page shows it, in place of the poster. */
  const saveCapturedImage = async (card: Target) =>
    savePosterToAlbum(await make(() => captureElement(card, CAPTURE_RATIO)))

  async function savePosterToAlbum(path: string): Promise<void> {
    if (!path) return
    try {
      await saveToAlbum(path)
      toastHelper.showToast({ title: '已保存到相册', icon: 'success' })
    } catch (error) {
      log.error('Save to album failed:', (error as Error).message)
      const { confirm } = await toastHelper.showModal({
        title: '保存失败',
        content: '保存图片需要相册权限，请前往设置开启权限',
        confirmText: '去设置',
      })
      if (confirm) openPermissionSettings()
    }
  }

  /** A sentence for the message that carries the poster. */
  function buildShareSummary(): string {
    const title = story.title || '来自Mivra的分享'
    const first = data.content.find((block) => block.type === 'text')
    const text = first && posterText(first).replace(/\s+/g, ' ')
    return shorten(text || title, MAX_SUMMARY, '')
  }

  return {
    story,
    blocks,
    isPreparingAssets,
    isBusy,
    isCapturing,
    exportSharePoster,
    handleSavePoster,
    saveCapturedImage,
    buildShareSummary,
  }
}
