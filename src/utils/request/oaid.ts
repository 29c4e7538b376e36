import { logger } from '@/kit/log'
import { plugin } from '@/kit/plugins'
import { storage } from '@/kit/storage'
import { deviceIdentifier } from '@/kit/system'
import { hasPrivacyConsent } from '@/utils/privacy-consent'
import type { SystemInfo } from '@/utils/system-info'
import { within } from '@/utils/within'

const KEY = 'varnel:device:oaid'
const MODULES = ['VarnelDeviceModule', 'UniOAIDModule', 'UniDeviceInfoModule'] as const
const METHODS = ['getOAID', 'getOaid', 'getOaId', 'getDeviceOAID'] as const
const LIMIT = 3000
const log = logger('[OAID]')

/** Phones and modules wrap the identifier in many ways. */
export function extractOaid(source: unknown): string {
  if (typeof source === 'string') return source
  if (!source || typeof source !== 'object') return ''
  const { oaid, OAID, oaId, oaidValue, data, result, value } = source as Record<string, unknown>
  const own = oaid ?? OAID ?? oaId ?? oaidValue
  return typeof own === 'string' ? own : extractOaid(data ?? result ?? value)
}

export const getCachedOaid = (): string => {
  const stored = storage.get(KEY)
  return typeof stored === 'string' ? stored : ''
}

function keep(oaid: string): string {
  if (oaid && oaid !== getCachedOaid()) storage.set(KEY, oaid)
  return oaid
}

/** A module answers by its callback or by its return value. */
function askModule(name: (typeof MODULES)[number]): Promise<string> | undefined {
  const module = plugin(name)
  const method = METHODS.find((one) => typeof module?.[one] === 'function')
  if (!module || !method) return undefined
  return new Promise((resolve) => {
    const hear = (answer: unknown) => {
      if (answer) resolve(extractOaid(answer))
    }
    hear(module[method]!(hear))
  })
}

/** The first module that knows how to ask decides; without any the system itself is asked. */
async function askPhone(): Promise<string> {
  for (const name of MODULES) {
    try {
      const answer = askModule(name)
      if (answer) return await answer
    } catch (error) {
      log.warn(name, error)
    }
  }
  return extractOaid(await deviceIdentifier())
}

let attempt: Promise<string> | undefined

/** Found once a run, and only after consent; empty where the phone has none or keeps silent. */
export async function resolveOaid(system: SystemInfo): Promise<string> {
  const known = keep(extractOaid(system)) || getCachedOaid()
  if (known || !hasPrivacyConsent()) return known
  const asked = () => askPhone().then(keep, (error) => (log.warn('not found:', error), ''))
  attempt ??= within(LIMIT, asked(), '')
  return attempt
}
