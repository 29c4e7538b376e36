import { askPlugin } from '@/kit/ask-plugin'
import { logger } from '@/kit/log'
import { setting } from '@/kit/settings'
import { storage } from '@/kit/storage'
import { getSystemInfoCached } from '@/utils/system-info'

const CHANNEL = 'varnel:app:channel'
const CHANNEL_LIMIT = 1500
const log = logger('[Env]')
const mode = import.meta.env.MODE || 'development'

const storedChannel = () => String(storage.get(CHANNEL))
const defaultChannel = () => storedChannel() || setting('APP_CHANNEL')

/** What was fixed when the app was built, and the channel through which it was installed. */
export const EnvConfig = {
  apiBaseUrl: setting('API_BASE_URL', 'https://api.mivra.invalid'),
  /** The socket that polishes and lays out a text while its writer watches. */
  wsUrl: setting('WS_URL', 'wss://api.mivra.invalid/varnel/v1/ai/polish'),
  mode,
  isDev: mode === 'development',
  isProd: mode === 'production',
  version: '1.0.0',
  useMock: setting('USE_MOCK') === 'true',
  appChannel: defaultChannel(),
}

if (EnvConfig.isDev) log.info(EnvConfig)

async function askForChannel(): Promise<string> {
  const { platform } = getSystemInfoCached()
  if (platform !== 'android') return platform === 'ios' ? 'ios' : ''
  return (await askPlugin('Umeng-Push', 'getAppChannel', [], CHANNEL_LIMIT)) ?? ''
}

let resolution: Promise<string> | undefined

/** Asks the phone once a run, as soon as the person has agreed; until then the default holds. */
export function resolveRuntimeAppChannel(): Promise<string> {
  if (getSystemInfoCached().isFallback) return Promise.resolve(defaultChannel())
  resolution ??= askForChannel()
    .catch((error) => log.warn('the install channel is not known:', error))
    .then((answer) => {
      const channel = String(answer || '').trim() || defaultChannel().trim()
      if (!channel) return ''
      EnvConfig.appChannel = channel
      storage.set(CHANNEL, channel)
      return channel
    })
  return resolution
}

export function initAppChannel(): string {
  EnvConfig.appChannel = storedChannel() || EnvConfig.appChannel
  void resolveRuntimeAppChannel()
  return EnvConfig.appChannel
}

export function getChannelHeaderValue(): string {
  const { isFallback, platform } = getSystemInfoCached()
  return !isFallback && platform === 'ios' ? 'ios' : EnvConfig.appChannel.trim()
}
