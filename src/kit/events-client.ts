import { controlledAsync } from './controls'
import { request } from './http'
import { logger } from './log'
import { untilIdle } from './pause'
import { storage } from './storage'
import { deviceId } from './system'

interface Receiver {
  appId: string
  serverUrl: string
  /** Sends each event at once. */
  isDebug?: boolean
  /** Asked before each batch. While false, events wait in the storage. */
  maySend: () => boolean
}

interface EventRecord {
  '#type': 'track' | 'user_set'
  '#time': string
  '#event_name'?: string
  '#distinct_id': string
  '#account_id'?: string
  properties: object
}

const QUEUED = 'analytics_event:'
type QueuedKey = `${typeof QUEUED}${string}`

declare module './storage' {
  interface StoredValues {
    [event: QueuedKey]: EventRecord
    analytics_batch_send_log_enabled: boolean
  }
}

const BATCH_SIZE = 10
const BATCH_INTERVAL = 30_000
const SEND_TIMEOUT = 20_000
const MAX_QUEUED = 3000
/** Status codes for bad events: sending them again is useless. */
const REFUSED_STATUS = [400, 413, 422]
const SEND_LOG = 'analytics_batch_send_log_enabled'
const log = logger('[EventsClient]')

let receiver: Receiver | undefined
let account = ''
let superProperties: object = {}
/** Keys in the storage, oldest first. An event is removed only after the receiver has accepted it. */
let queue: QueuedKey[] = []
let lastTime = 0
/** Events added since the queue was last sent. */
let newEvents = 0
let timer: ReturnType<typeof setTimeout> | undefined
let isSending = false

function add(type: EventRecord['#type'], properties: object, name?: string): void {
  const now = Date.now()
  lastTime = Math.max(now, lastTime + 1)
  const record: EventRecord = {
    '#type': type,
    '#time': new Date(now).toISOString(),
    '#event_name': name,
    '#distinct_id': deviceId(),
    '#account_id': account || undefined,
    properties,
  }
  const key: QueuedKey = `${QUEUED}${lastTime}`
  storage.set(key, record)
  queue.push(key)
  remove(queue.slice(0, -MAX_QUEUED))
  if (receiver?.isDebug || ++newEvents >= BATCH_SIZE) void send()
  else timer ??= setTimeout(send, BATCH_INTERVAL)
}

function remove(keys: QueuedKey[]): void {
  queue = queue.filter((key) => !keys.includes(key))
  keys.forEach((key) => storage.remove(key))
}

const deliver = controlledAsync('events-client.deliver', async (url: string, data: object): Promise<void> => {
  const header = { 'Content-Type': 'application/json' }
  const { statusCode } = await request({ url, method: 'POST', header, data, timeout: SEND_TIMEOUT })
  if (REFUSED_STATUS.includes(statusCode)) return log.warn('events refused:', statusCode)
  if (statusCode !== 200) throw new Error(`status ${statusCode}`)
})

async function send(): Promise<void> {
  clearTimeout(timer)
  timer = undefined
  newEvents = 0
  if (isSending) return
  isSending = true
  while (queue.length && receiver!.maySend() && (await sendBatch(queue.slice(0, BATCH_SIZE))));
  isSending = false
  if (queue.length) timer ??= setTimeout(send, BATCH_INTERVAL)
}

/** Returns true if the batch was removed from the queue. */
async function sendBatch(keys: QueuedKey[]): Promise<boolean> {
  const { appId, serverUrl, isDebug = false } = receiver!
  const data = keys.map((key) => storage.get(key)).filter((record) => record !== '')
  if (!data.length) {
    remove(keys)
    return true
  }
  const isLogged = String(storage.get(SEND_LOG)) === 'true'
  const names = data.map((record) => record['#event_name'] ?? record['#type'])
  const details = { appId, isDebug, count: data.length }
  if (isLogged)
    log.info('batch send start', { ...details, batchSize: BATCH_SIZE, queued: queue.length, names })
  const result = await deliver(`${serverUrl}/sync_xcx`, { '#app_id': appId, data }).then(
    () => 'ok',
    (error) => String(error),
  )
  if (isLogged) log.info('batch send end', { ...details, result })
  if (result !== 'ok') return false
  remove(keys)
  return true
}

/**
 * Sends events to the analytics receiver in batches. Events that can't be sent wait in the storage, also over
 * restarts.
 */
export const eventsClient = {
  version: '1.0.0',
  init(newReceiver: Receiver): void {
    receiver = newReceiver
    queue = storage
      .keys()
      .filter((key): key is QueuedKey => key.startsWith(QUEUED))
      .sort()
    remove(queue.slice(0, -MAX_QUEUED))
    if (queue.length) void untilIdle().then(send)
  },
  /** Sets the account of the next events. */
  login: (id: string): void => void (account = id),
  logout: (): void => void (account = ''),
  /** Replaces the properties that are added to every event. */
  setSuperProperties: (properties: object): void => void (superProperties = properties),
  track: (name: string, properties: object = {}): void =>
    add(
      'track',
      { '#zone_offset': -new Date().getTimezoneOffset() / 60, ...superProperties, ...properties },
      name,
    ),
  /** Sets properties of the user. */
  userSet: (properties: object): void => add('user_set', properties),
  flush: (): void => void send(),
}
