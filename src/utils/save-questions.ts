import type { ModalOptions } from '@/kit/dialogs'
import { toastHelper } from './toast'

const ask = async (question: ModalOptions) => (await toastHelper.showModal(question)).confirm

export const confirmOverwriting = (): Promise<boolean> =>
  ask({
    title: '内容已在其他设备上更改',
    content: '继续保存会覆盖那里的更改。',
    confirmText: '覆盖',
  })

/** Otherwise the new text becomes a moment of its own. */
export const confirmUpdatingSaved = (): Promise<boolean> =>
  ask({
    title: '上次的内容已保存',
    content: '是否用现在的内容更新它？',
    confirmText: '更新',
    cancelText: '另存',
  })

export const confirmSavingAsNew = (): Promise<boolean> =>
  ask({ title: '内容已被删除', content: '是否将当前文字另存为新内容？' })

/**
 * Takes over into the form what was changed on another phone since it was loaded. Returns false if the user has changed
 * the same differently. `versionOf` returns a value for each field that can be compared.
 */
export function takeOverChanges<Form extends object>(
  form: Form,
  loaded: Form,
  stored: Form,
  versionOf: (form: Form) => Partial<Record<keyof Form, unknown>>,
): boolean {
  const [own, before, theirs] = [versionOf(form), versionOf(loaded), versionOf(stored)]
  const keys = Object.keys(theirs) as (keyof Form)[]
  const changed = keys.filter((key) => theirs[key] !== before[key] && theirs[key] !== own[key])
  const free = changed.filter((key) => own[key] === before[key])
  for (const key of free) form[key] = stored[key]
  return free.length === changed.length
}
