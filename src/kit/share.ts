import { whileAway } from './app'
import { controlledAsync, KitFailure } from './controls'
import { displayAddress, files } from './files'
import { showScreen } from './screens'
import { isDesk } from './system'

export interface SharedPicture {
  provider: 'weixin'
  scene: 'WXSceneSession' | 'WXSceneTimeline'
  /** A path, with or without "file://". */
  image: string
  summary?: string
}

/** What the browser's own sharing can hand on; a desk without it plays the other app. */
const canShare = (shared: ShareData): boolean => navigator.canShare?.(shared) ?? false
const isPlayed = __STAND_INS__ && isDesk

async function send({ scene, image, summary }: SharedPicture): Promise<void> {
  const picture = await files.read(image)
  const file = new File([picture], 'mivra.jpg', { type: picture.type })
  const shared = { files: [file], text: summary }
  if (canShare(shared)) {
    await whileAway(() => navigator.share(shared)).catch(({ name, message }: DOMException) => {
      throw new KitFailure(`share:fail ${name === 'AbortError' ? 'cancel' : message}`)
    })
  } else if (isPlayed) {
    const props = { picture: await displayAddress(image), isTimeline: scene === 'WXSceneTimeline' }
    const isSent = await whileAway(() => showScreen<true>(() => import('./screens/ShareScreen.vue'), props))
    if (!isSent) throw new KitFailure('share:fail cancel')
  } else throw new KitFailure('share:fail not supported')
}

export const share = {
  /** The apps that take what is shared. */
  providers: controlledAsync('share.providers', async (): Promise<string[]> => {
    const probe = new File([], 'probe.jpg', { type: 'image/jpeg' })
    return isPlayed || canShare({ files: [probe] }) ? ['weixin'] : []
  }),
  /** A cancel fails with a text that holds "cancel". */
  send: controlledAsync('share.send', send),
}
