import { expect, test } from 'vitest'
import { controls } from './controls'
import { eventsClient } from './events-client'
import { pause } from './pause'
import { storage } from './storage'

const receiver = { appId: 'test', serverUrl: 'http://localhost:1', maySend: () => true }

function sentEvents(): string[] {
  const batches = controls.records('call').filter(({ name }) => name === 'events-client.deliver')
  return batches.flatMap(({ detail }) => {
    const [, body] = detail as [string, { data: { '#event_name': string; '#account_id'?: string }[] }]
    return body.data.map((record) => `${record['#event_name']} ${record['#account_id'] ?? '-'}`)
  })
}

test('events wait while the receiver is offline, also over a restart, and each is sent once', async () => {
  controls.set('events-client.deliver', { fails: 'away' })
  eventsClient.init(receiver)
  eventsClient.login('a')
  for (let count = 0; count < 11; count++) eventsClient.track(`event${count}`)
  eventsClient.logout()
  eventsClient.track('last')
  await pause(20)
  expect(sentEvents()).toHaveLength(10)

  controls.forget()
  controls.set('events-client.deliver', { answer: undefined })
  eventsClient.init(receiver)
  const all = [...Array.from({ length: 11 }, (_, count) => `event${count} a`), 'last -']
  await expect.poll(sentEvents).toEqual(all)

  controls.forget()
  eventsClient.init(receiver)
  eventsClient.flush()
  await pause(20)
  expect(sentEvents()).toEqual([])
  controls.reset()
})

const waiting = () => storage.keys().filter((key) => key.startsWith('analytics_event:'))

test('a refused batch does not block the next one, and of too many waiting events the newest are kept', async () => {
  controls.set('http.request', { answer: { statusCode: 400, data: '', header: {} } })
  for (let count = 0; count < 10; count++) eventsClient.track('refused')
  await expect.poll(waiting).toEqual([])
  controls.set('events-client.deliver', { fails: 'away' })
  for (let count = 0; count <= 3000; count++) eventsClient.track(`event${count}`)
  const [oldest] = waiting().sort()
  expect(waiting()).toHaveLength(3000)
  expect(storage.get(oldest as `analytics_event:${string}`)).toMatchObject({ '#event_name': 'event1' })
  await pause(20)
  controls.forget()
  for (let count = 0; count < 5; count++) {
    eventsClient.track('more')
    await pause(1)
  }
  expect(sentEvents()).toEqual([])
  controls.reset()
})
