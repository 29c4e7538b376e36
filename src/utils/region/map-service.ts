import type { MapAnswer } from '@contract/places'
import { request } from '@/kit/http'
import { setting } from '@/kit/settings'
import { text } from '../answers'

/** Asks the map service. Undefined without an answer; `status` is "1" if it found the question right. */
export const askMap = <Answer extends MapAnswer>(
  path: string,
  question: Record<string, string>,
): Promise<Answer | undefined> => {
  const query = new URLSearchParams({ ...question, key: setting('MAP_KEY') })
  const url = `${setting('MAP_URL', 'https://restapi.amap.com')}/v3/${path}?${query}`
  return request({ url }).then(
    ({ data }) => data as Answer,
    () => undefined,
  )
}

/** The service leaves an empty list where a text is unknown, and sometimes a list of one. */
export const readPart = (value: unknown): string => text(Array.isArray(value) ? value[0] : value).trim()
