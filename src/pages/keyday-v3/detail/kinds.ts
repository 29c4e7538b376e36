import { KEY_DAY_TYPE as TYPE } from '@contract/key-days'
import { getKeyDayDiffDays } from '@/utils/key-day/display'
import type { KeyDay } from '@/utils/key-day/records'

export const SCHEDULE = { name: '日程', picture: 'RC' }
const KINDS: Partial<Record<number, typeof SCHEDULE>> = {
  [TYPE.BIRTHDAY]: { name: '生日', picture: 'SR' },
  [TYPE.ANNIVERSARY]: { name: '纪念日', picture: 'JNR' },
  [TYPE.MOOD]: { name: '心情', picture: 'XQ' },
}

/** What has no other kind is a schedule. */
export const kindOf = ({ type }: KeyDay) => KINDS[type] ?? SCHEDULE

/** The picture of its kind, as a CSS image. Past days have their own. */
export function pictureOf(keyDay: KeyDay, today: string): string {
  const ending = getKeyDayDiffDays(keyDay, today) < 0 ? '_ago' : ''
  return `url('/static/keyday-v3/keyday_card_${kindOf(keyDay).picture}_bg${ending}.png')`
}
