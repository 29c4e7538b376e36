import { request as ask } from '@/kit/http'
import { storage } from '@/kit/storage'

const DEVICE_ID_KEY = 'analytics_device_id'
/** In ms. */
const PROBE_TIMEOUT = 10_000
const EVENT_NAME = 'js_direct_probe'

type ProbeResult = { ok: true; statusCode: number; data: unknown } | { ok: false; error: unknown }

/** Own device id, because the probe doesn't use the events client. */
function probeDeviceId(): string {
  const known = storage.get(DEVICE_ID_KEY)
  if (typeof known === 'string' && known) return known
  const id = `dev_${Date.now()}`
  storage.set(DEVICE_ID_KEY, id)
  return id
}

async function send(url: string, contentType: string, data: object | string): Promise<ProbeResult> {
  try {
    const header = { 'content-type': contentType }
    const request = { url, method: 'POST', header, data, timeout: PROBE_TIMEOUT }
    const { statusCode, data: body } = await ask(request)
    return { ok: true, statusCode, data: body }
  } catch (error) {
    return { ok: false, error }
  }
}

/** Tests whether the receiver can be reached, with one event to each of its two addresses. */
export async function probeReceiver(appId: string, serverUrl: string, common: Record<string, unknown>) {
  const now = new Date()
  const distinctId = probeDeviceId()
  const record = {
    '#type': 'track',
    '#time': now,
    '#event_name': EVENT_NAME,
    '#distinct_id': distinctId,
    properties: {
      '#zone_offset': -now.getTimezoneOffset() / 60,
      event_type: 'custom',
      probe_type: 'direct_js',
      probe_runtime: 'browser',
      ...common,
      probe_at: now,
    },
  }

  const form = {
    appid: appId,
    source: 'client',
    dryRun: '0',
    deviceId: distinctId,
    data: JSON.stringify(record),
  }

  const normalUrl = `${serverUrl}/sync_xcx`
  const debugUrl = `${serverUrl}/data_debug`
  const [normalResult, debugResult] = await Promise.all([
    send(normalUrl, 'application/json', { '#app_id': appId, data: [record] }),
    send(
      debugUrl,
      'application/x-www-form-urlencoded',
      Object.entries(form)
        .map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
        .join('&'),
    ),
  ])
  return { eventName: EVENT_NAME, distinctId, normalUrl, debugUrl, normalResult, debugResult }
}
