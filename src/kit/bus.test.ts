import { expect, test } from 'vitest'
import { bus } from './bus'
import { onPlatformError } from './errors'

declare module './bus' {
  interface BusEvents {
    news: { text: string }
  }
}

test('everybody hears a copy at once, also behind a listener that throws; its error is reported once', () => {
  const reported: unknown[] = []
  onPlatformError((error) => {
    reported.push(error)
    bus.emit('app:global-error-reported', {} as never)
  })
  const heard: string[] = []
  const fail = () => {
    throw new Error('broken')
  }
  bus.on('app:global-error-reported', fail)
  bus.on('news', (news) => {
    news.text = 'spoilt'
    fail()
  })
  bus.on('news', ({ text }) => heard.push(text))
  bus.once('news', ({ text }) => heard.push(`once ${text}`))

  bus.emit('news', { text: 'first' })
  expect(heard).toEqual(['first', 'once first'])
  bus.emit('news', { text: 'second' })
  expect(heard.slice(2)).toEqual(['second'])
  expect(reported).toHaveLength(2)
})
