import { whileAppHidden } from './app'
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

/** Whether the browser can share this. A desktop browser that can't shows a simulated app. */
const canShare = (shared: ShareData): boolean => navigator.canShare?.(shared) ?? false
const isSimulated = __STAND_INS__ && isDesk

async function send({ scene, image, summary }: SharedPicture): Promise<void> {
  const picture = await files.read(image)
  const file = new File([picture], 'mivra.jpg', { type: picture.type })
  const shared = { files: [file], text: summary }
  if (canShare(shared)) {
    await whileAppHidden(() => navigator.share(shared)).catch(({ name, message }: DOMException) => {
      throw new KitFailure(`share:fail ${name === 'AbortError' ? 'cancel' : message}`)
    })
  } else if (isSimulated) {
    const props = { picture: await displayAddress(image), isTimeline: scene === 'WXSceneTimeline' }
    const isSent = await whileAppHidden(() =>
      showScreen<true>(() => import('./screens/ShareScreen.vue'), props),
    )
    if (!isSent) throw new KitFailure('share:fail cancel')
  } else throw new KitFailure('share:fail not supported')
}

export const share = {
  /** The apps that pictures can be shared to. */
  providers: controlledAsync('share.providers', async (): Promise<string[]> => {
    const probe = new File([], 'probe.jpg', { type: 'image/jpeg' })
    return isSimulated || canShare({ files: [probe] }) ? ['weixin'] : []
  }),
  /** After a cancel the error text contains "cancel". */
  send: controlledAsync('share.send', send),
}
