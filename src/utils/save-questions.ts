import type { ModalOptions } from '@/kit/dialogs'
import { ignoreSecondTap, SLOW_SECOND_TAP } from '@/kit/double-tap'
import { toastHelper } from './toast'

async function ask(question: ModalOptions): Promise<boolean> {
  // It can open under the finger that has just answered another one.
  ignoreSecondTap(SLOW_SECOND_TAP)
  return (await toastHelper.showModal(question)).confirm
}

/** After a yes look again: another phone may have changed more while the question was open. */
export const confirmOverwriting = (): Promise<boolean> =>
  ask({
    title: '内容已在其他设备上更改',
    content: '继续保存会覆盖那里的更改。',
    confirmText: '覆盖',
  })

/** False if the new text becomes a moment of its own, undefined if the question was closed without an answer. */
export async function confirmUpdatingSaved(): Promise<boolean | undefined> {
  const { confirm, isDeclined } = await toastHelper.showModal({
    title: '上次的内容已保存',
    content: '是否用现在的内容更新它？',
    confirmText: '更新',
    cancelText: '另存',
  })
  return confirm || (isDeclined ? false : undefined)
}

export const confirmSavingAsNew = (): Promise<boolean> =>
  ask({ title: '内容已被删除', content: '是否将当前文字另存为新内容？' })

/** What is known of an edited record when it is saved. */
export interface Versions<Form> {
  /** As the user began with it. */
  loaded: Form
  /** Sent since then without an answer, in order: the service may have it. */
  sent?: Form[]
  /** What the service has now. */
  stored: Form
}

/** Returns a value for each field that can be compared. */
type VersionOf<Form> = (form: Form) => Partial<Record<keyof Form, unknown>>

const keysOf = <Form>(version: Partial<Record<keyof Form, unknown>>) => Object.keys(version) as (keyof Form)[]

/**
 * The sent versions that the service has had. One hasn't arrived if a field that it changed still has its old value:
 * then another phone has changed the others in the same way.
 */
export function arrivedVersions<Form>(
  { loaded, sent = [], stored }: Versions<Form>,
  versionOf: VersionOf<Form>,
): Form[] {
  const [before, theirs] = [versionOf(loaded), versionOf(stored)]
  return sent.filter((one) => {
    const version = versionOf(one)
    const changed = keysOf<Form>(version).filter((key) => version[key] !== before[key])
    const isOld = changed.some((key) => theirs[key] === before[key])
    return !isOld && changed.some((key) => theirs[key] === version[key])
  })
}

/** The loaded version, with what the service has taken from those that were sent. */
export function lastKnownVersion<Form extends object>(
  versions: Versions<Form>,
  versionOf: VersionOf<Form>,
): Form {
  const theirs = versionOf(versions.stored)
  const known = { ...versions.loaded }
  for (const one of arrivedVersions(versions, versionOf))
    for (const key of keysOf<Form>(theirs)) if (versionOf(one)[key] === theirs[key]) known[key] = one[key]
  return known
}

/**
 * Takes over into the form what was changed on another phone, and notes it in the known versions: from then on only later
 * changes count. Returns false if the user has changed the same differently.
 */
export function takeOverChanges<Form extends object>(
  form: Form,
  versions: Versions<Form>,
  versionOf: VersionOf<Form>,
): boolean {
  const { loaded, sent = [], stored } = versions
  const [own, theirs] = [versionOf(form), versionOf(stored)]
  const before = versionOf(lastKnownVersion(versions, versionOf))
  const changed = keysOf<Form>(theirs).filter(
    (key) => theirs[key] !== before[key] && theirs[key] !== own[key],
  )
  const free = changed.filter((key) => own[key] === before[key])
  for (const key of free) for (const version of [form, loaded, ...sent]) version[key] = stored[key]
  return free.length === changed.length
}
