import { isSignedBy } from '@/kit/crypto'
import { download, type OnProgress } from '@/kit/download'
import { files } from '@/kit/files'
import { pause } from '@/kit/pause'
import { setting } from '@/kit/settings'
import type { UpdateInfo } from '.'

const FOLDER = '_doc/update/'
const RETRIES = 3
const RETRY_DELAY = 1000

/** The file isn't from the app's makers, or was changed on the way. */
export class PackageRefused extends Error {}

export function packagePath({ version, type }: UpdateInfo): string {
  const name = version.replace(/[^a-z\d.-]/gi, '_')
  return `${FOLDER}${name}.${type === 'wgt' ? 'wgt' : 'apk'}`
}

interface Options {
  signal: AbortSignal
  onProgress: OnProgress
}

async function downloadWithRetries(url: string, options: Options): Promise<Blob> {
  for (let retries = 0; ; retries++) {
    try {
      return await download(url, options)
    } catch (error) {
      if (options.signal.aborted || retries === RETRIES) throw error
      await pause(RETRY_DELAY)
    }
  }
}

/** Only the host in the settings may be reached without encryption: in development it is this computer. */
function isSafeAddress(url: string): boolean {
  const host = setting('WEB_HOST')
  return url.startsWith('https://') || (host !== '' && url.startsWith(`${host}/`))
}

/** Stores the package of an update and returns its path. A package without a valid signature is never stored. */
export async function fetchPackage(update: UpdateInfo, options: Options): Promise<string> {
  if (!isSafeAddress(update.url)) throw new PackageRefused('the address is not encrypted')
  const file = await downloadWithRetries(update.url, options)
  const content = await file.arrayBuffer()
  const isSigned = await isSignedBy(setting('UPDATE_KEY'), update.signature, content).catch(() => false)
  if (!isSigned) throw new PackageRefused('the signature is not valid')
  options.signal.throwIfAborted()
  // Packages of older versions aren't needed any more.
  for (const { path } of await files.list(FOLDER)) await files.remove(path)
  const path = packagePath(update)
  await files.write(path, file)
  return path
}
