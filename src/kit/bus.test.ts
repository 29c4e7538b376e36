import { expect, test } from 'vitest'
import { bus } from './bus'
import { onPlatformError } from './errors'

declare module './bus' {
  interface BusEvents {
    news: { text: string }
  }
}

test('every listener gets a copy at once, even after one that throws; its error is reported once', () => {
  const reported: unknown[] = []
  onPlatformError((error) => reported.push(error))
  const received: string[] = []
  bus.on('news', (news) => {
    news.text = 'spoilt'
    throw new Error('broken')
  })
  bus.on('news', ({ text }) => received.push(text))
  bus.once('news', ({ text }) => received.push(`once ${text}`))

  bus.emit('news', { text: 'first' })
  expect(received).toEqual(['first', 'once first'])
  bus.emit('news', { text: 'second' })
  expect(received.slice(2)).toEqual(['second'])
  expect(reported).toHaveLength(2)
})
