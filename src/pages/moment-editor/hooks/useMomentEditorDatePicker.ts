import dayjs from 'dayjs'
import { useGlobalPicker } from '@/hooks/use-global-picker'
import * as keyboard from '@/kit/keyboard'
import { MOMENT_PATTERN, readMoment } from '@/utils/picker/date-wheels'
import { PICKER_COLOUR } from '@/utils/picker/options'
import { toastHelper } from '@/utils/toast'
import type { MomentForm } from './useMomentForm'

/** Lets the user choose when the moment was; never later than now. */
export function useMomentEditorDatePicker({ form }: MomentForm) {
  const { openGlobalPicker } = useGlobalPicker()

  return async function onDateClick(): Promise<void> {
    keyboard.hide()
    const now = dayjs()
    const start = dayjs.unix(form.momentTime)
    const answer = await openGlobalPicker({
      title: '选择时间',
      mode: 'datetime',
      lunar: true,
      allowDayTypeSwitch: true,
      themeColor: PICKER_COLOUR,
      splitDateTime: true,
      value: (start.isAfter(now) ? now : start).format(MOMENT_PATTERN),
      maxDate: now.format(MOMENT_PATTERN),
    })
    if (!answer) return
    const chosen = readMoment(typeof answer === 'object' && 'value' in answer ? answer.value : String(answer))
    if (!chosen) return toastHelper.showToast({ title: '时间解析失败' })
    const seconds = dayjs(chosen).unix()
    const latest = dayjs().unix()
    if (seconds > latest) toastHelper.showToast({ title: '不能选择未来时间' })
    form.momentTime = Math.min(seconds, latest)
  }
}
