import { logger } from '@/kit/log'
import { pause } from '@/kit/pause'

interface Envelope {
  code: number
  message?: string
  data?: unknown
}

const DELAY = 300
const log = logger('[Mock]')
const isEnvelope = (value: unknown): value is Envelope =>
  typeof value === 'object' && value !== null && typeof (value as Envelope).code === 'number'

/** Loaded with the first call: they are no part of the app's first download. */
const loadRoutes = () => import('@/mocks').then(({ mockRoutes }) => mockRoutes)

/** Answers a call from `src/mocks`, if there is an answer for its path; otherwise the call goes to the services. */
export async function mockAdapter(url: string, body: unknown): Promise<Envelope | undefined> {
  const [routes] = await Promise.all([loadRoutes(), pause(DELAY)])
  const path = url.split('?')[0]!
  const canned = routes.get(path)
  const request = typeof body === 'object' && body ? body : {}
  const value: unknown = typeof canned === 'function' ? canned(request) : canned
  if (!value) return void log.warn('Miss:', path)
  log.info('hit:', path)
  return isEnvelope(value) ? value : { code: 200, message: 'Mock Success', data: value }
}
