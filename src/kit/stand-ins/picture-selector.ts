import type { PictureSelectorPlugin } from '@contract/shell'
import { whileAppHidden } from '../app'
import { files } from '../files'
import type { ChooserOptions, ChosenFile } from '../media'
import { choose, openChooser, PICKED } from '../media/chooser'

/** Returns an empty list if nothing was chosen. Without `isMixed` the first file decides the kind. */
async function pickMedia(options: ChooserOptions, isMixed = true): Promise<ChosenFile[]> {
  const chosen = await choose('pickMedia', options).catch(() => [])
  return isMixed ? chosen : chosen.filter(({ kind }) => kind === chosen[0]!.kind)
}

/** Lets the user choose files of any kind and copies them into the app's folder. */
async function pickFiles(count: number) {
  const chosen = await whileAppHidden(() => openChooser('', count > 1))
  return Promise.all(
    chosen.slice(0, count).map(async (file) => {
      const path = await files.add(PICKED, file)
      return { path, tempFilePath: path, name: file.name, size: file.size, mimeType: file.type }
    }),
  )
}

type Answer = (paths: string[]) => void

async function answerPaths(answer: Answer, options: ChooserOptions, isMixed?: boolean): Promise<void> {
  answer((await pickMedia(options, isMixed)).map(({ path }) => path))
}

export const pictureSelector = (): PictureSelectorPlugin => ({
  openCameraForImage: (answer) => void answerPaths(answer, { count: 1, kinds: ['image'], source: 'camera' }),
  openCameraForVideo: (answer) => void answerPaths(answer, { count: 1, kinds: ['video'], source: 'camera' }),
  openSinglePhoto: (answer) => void answerPaths(answer, { count: 1, kinds: ['image'] }),
  openMultiplePhoto: (count, answer) => void answerPaths(answer, { count, kinds: ['image'] }),
  openVideoAndImage(count, ...rest) {
    void answerPaths(rest.at(-1) as Answer, { count }, rest[0] === true)
  },
  openUnifiedCamera: (answer) => void answerPaths(answer, { count: 1, source: 'camera' }),
  async openMedia({ count, mediaType, sourceType = [], allowMixedSelection, crop }, answer) {
    const source = sourceType.length === 1 ? sourceType[0] : undefined
    const chosen = await pickMedia({ count, kinds: mediaType, source, crop }, allowMixedSelection)
    const entries = chosen.map(({ path, kind, cover = path, name, mimeType, size }) => ({
      path,
      tempFilePath: path,
      mediaType: kind,
      thumbUrl: cover,
      thumbTempFilePath: cover,
      name,
      mimeType,
      size,
      isOriginal: true,
    }))
    answer({ success: true, cancelled: !entries.length, files: entries })
  },
  openFiles: async (count, _mode, answer) => answer(await pickFiles(count)),
  consumeDidBackgroundDuringPicker: (answer) => answer(false),
})
