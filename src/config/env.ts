import { askPlugin } from '@/kit/ask-plugin'
import { logger } from '@/kit/log'
import { setting } from '@/kit/settings'
import { storage } from '@/kit/storage'
import { platform } from '@/kit/system'
import { getSystemInfoCached } from '@/utils/system-info'

const CHANNEL_KEY = 'varnel:app:channel'
const CHANNEL_TIMEOUT = 1500
const log = logger('[Env]')
const mockSwitch = storage.get('ENABLE_MOCK')
const mode = import.meta.env.MODE || 'development'

const storedChannel = () => String(storage.get(CHANNEL_KEY))
const defaultChannel = () => storedChannel() || setting('APP_CHANNEL')

/** Build settings, and the channel through which the app was installed. */
export const EnvConfig = {
  apiBaseUrl: setting('API_BASE_URL', 'https://api.mivra.invalid'),
  /** WebSocket of the AI writing help. */
  wsUrl: setting('WS_URL', 'wss://api.mivra.invalid/varnel/v1/ai/polish'),
  mode,
  isDev: mode === 'development',
  isProd: mode === 'production',
  version: '1.0.0',
  /** Whether calls get canned answers. The stored switch comes before the build's. */
  useMock: mockSwitch === '' ? setting('USE_MOCK') === 'true' : Boolean(mockSwitch),
  appChannel: defaultChannel(),
}

if (EnvConfig.isDev) log.info(EnvConfig)

async function askForChannel(): Promise<string> {
  if (platform() !== 'android') return platform() === 'ios' ? 'ios' : ''
  return (await askPlugin('Umeng-Push', 'getAppChannel', [], CHANNEL_TIMEOUT)) ?? ''
}

let channelRequest: Promise<string> | undefined

/** Asks the phone for the channel, once per run and only after privacy consent; until then the default is used. */
export function resolveRuntimeAppChannel(): Promise<string> {
  if (getSystemInfoCached().isFallback) return Promise.resolve(defaultChannel())
  channelRequest ??= askForChannel()
    .catch((error) => log.warn('the install channel is unknown:', error))
    .then((answer) => {
      const channel = String(answer || '').trim() || defaultChannel().trim()
      if (!channel) return ''
      EnvConfig.appChannel = channel
      storage.set(CHANNEL_KEY, channel)
      return channel
    })
  return channelRequest
}

export function initAppChannel(): string {
  EnvConfig.appChannel = storedChannel() || EnvConfig.appChannel
  void resolveRuntimeAppChannel()
  return EnvConfig.appChannel
}

export function getChannelHeaderValue(): string {
  const isIos = !getSystemInfoCached().isFallback && platform() === 'ios'
  return isIos ? 'ios' : EnvConfig.appChannel.trim()
}
