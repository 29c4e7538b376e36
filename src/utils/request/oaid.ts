import { logger } from '@/kit/log'
import { plugin } from '@/kit/plugins'
import { storage } from '@/kit/storage'
import { deviceIdentifier } from '@/kit/system'
import { withTimeout } from '@/kit/with-timeout'
import { hasPrivacyConsent } from '@/utils/privacy-consent'
import type { SystemInfo } from '@/utils/system-info'

const STORAGE_KEY = 'varnel:device:oaid'
const MODULES = ['VarnelDeviceModule', 'UniOAIDModule', 'UniDeviceInfoModule'] as const
const METHODS = ['getOAID', 'getOaid', 'getOaId', 'getDeviceOAID'] as const
const TIMEOUT = 3000
const log = logger('[OAID]')

/** Modules also answer with error messages. The identifier is a UUID or a long code, and always has a digit. */
const OAID_FORM = /^(?=.*\d)[\w-]{16,64}$/

/** Phones and modules return the identifier in many forms. */
export function extractOaid(source: unknown): string {
  if (typeof source === 'string') return OAID_FORM.exec(source.trim())?.[0] ?? ''
  if (!source || typeof source !== 'object') return ''
  const { oaid, OAID, oaId, oaidValue, data, result, value } = source as Record<string, unknown>
  const own = oaid ?? OAID ?? oaId ?? oaidValue
  return extractOaid(typeof own === 'string' ? own : (data ?? result ?? value))
}

export const getCachedOaid = (): string => extractOaid(storage.get(STORAGE_KEY))

function saveOaid(oaid: string): string {
  if (oaid && oaid !== getCachedOaid()) storage.set(STORAGE_KEY, oaid)
  return oaid
}

/** Some modules call back, others return the value. */
function askModule(name: (typeof MODULES)[number]): Promise<string> | undefined {
  const module = plugin(name)
  const method = METHODS.find((one) => typeof module?.[one] === 'function')
  if (!module || !method) return undefined
  return new Promise((resolve) => {
    const receive = (answer: unknown) => {
      if (answer) resolve(extractOaid(answer))
    }
    receive(module[method]!(receive))
  })
}

/** Asks the first module that has one of the methods, or the system if there is none. */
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

let resolving: Promise<string> | undefined

/** Looks the identifier up once per run, only after consent. Returns '' if the phone has none or doesn't answer. */
export async function resolveOaid(system: SystemInfo): Promise<string> {
  const known = saveOaid(extractOaid(system)) || getCachedOaid()
  if (known || !hasPrivacyConsent()) return known
  const request = () => askPhone().then(saveOaid, (error) => (log.warn('not found:', error), ''))
  resolving ??= withTimeout(request(), TIMEOUT, '')
  return resolving
}
