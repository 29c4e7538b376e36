/*
 * Runs the seed for many starting times and checks its times, then draws every picture the seeded
 * objects name.
 */
import { expect, it } from 'vitest'
import { seed } from '.'
import { drawPicture } from './pictures'

it('looks alive and complete on whatever day the services first start', () => {
  const newYear = Date.UTC(2027, 0, 1, 3) / 1000
  for (let month = 0; month < 24; month++) {
    // Steps of 30.4 days cover about two years, so the seed is tried in every season.
    const now = Math.floor(newYear + month * 30.4 * 24 * 3600)
    const state = seed('demo', 'http://127.0.0.1', now)
    const times = (owner?: string) =>
      state.moments.filter((moment) => !owner || moment.owner === owner).map(({ moment_time }) => moment_time)
    expect(Math.max(...times())).toBeLessThanOrEqual(now)
    // Her first story must also be her oldest.
    expect(state.moments.get('moment-xiaoman-1')!.moment_time).toBe(Math.min(...times('user-lin-xiaoman')))
  }
})

it('names only pictures that somebody has painted', () => {
  const { objects } = seed('demo', 'http://127.0.0.1', 1_800_000_000)
  const pictures = objects.filter(({ mime, drawing }) => Boolean(drawing) && mime.startsWith('image/'))
  // An unknown photo name makes drawPicture throw, which fails the test.
  for (const name of new Set(pictures.map(({ drawing }) => drawing!)))
    expect(drawPicture(name)).toContain('<svg')
})
