import type * as Wire from '@contract/vault'
import { type FieldsOf, listOf, number, optional, record, text } from '../answers'
import { OWN_DATA } from '../inheritance'
import { call, type CallOptions, callToDelete, type RequestResult } from '../request'
import { readFilePage, readFolders, readOpenResult, readSafeBoxFile, readStatus } from './records'

/** The token of an open vault goes with every call. Without a valid one the service refuses what reads or changes. */

type Lock = { is_lock: boolean; unlock_at: number }

/** Adds `lockedFor`: the seconds until the vault can be opened again. They are counted by the server's clock. */
async function withLockTime<Answer extends Lock>(
  ask: (options: Pick<CallOptions, 'onServerTime'>) => Promise<RequestResult<Answer>>,
): Promise<RequestResult<Answer & { lockedFor: number }>> {
  let serverTime = Date.now()
  const [error, answer] = await ask({ onServerTime: (time) => (serverTime = time) })
  const lockedFor = answer?.is_lock ? Math.max(0, Math.ceil(answer.unlock_at - serverTime / 1000)) : 0
  return [error, answer && { ...answer, lockedFor }]
}

export const fetchSafeBoxStatus = (options: CallOptions) =>
  withLockTime((clock) => call('safe_box/status', {}, { ...options, ...clock }, readStatus))

export const setSafeBoxPassword = (password: string) =>
  call('safe_box/password/set', { password }, { isShowToast: false })

/** Without a token in the answer the vault is locked for a while. */
export const openSafeBox = (password: string) =>
  withLockTime((clock) =>
    call('safe_box/open', { password }, { isShowToast: true, ...clock }, readOpenResult),
  )

/** Returns the proof for `resetSafeBoxPassword`. */
export const verifySafeBoxResetCode = (code: string) =>
  call('safe_box/password/reset/verify', { code }, { isShowToast: true }, ({ token }) => text(token))

export const resetSafeBoxPassword = (password: string, token: string) =>
  call('safe_box/password/reset', { password, token }, { isShowToast: true })

export const fetchFolders = (options: CallOptions) => call('safe_box/folders', {}, options, readFolders)

export const createFolder = (name: string) => call('safe_box/folder/create', { name }, { isShowToast: true })

export const updateFolder = (id: string, name: string) =>
  call('safe_box/folder/update', { id, name }, { isShowToast: true, retry: true })

/** Returns whether it is gone. */
export const deleteFolder = (id: string) => callToDelete('safe_box/folder/delete', { id })

/** `folder_ids` are all folders in their new order. The sheet shows the error. */
export const sortFolders = (folder_ids: string[]) =>
  call('safe_box/folders/drag_sort', { folder_ids }, { isShowToast: false })

export const fetchSafeBoxFiles = (
  request: { folder_id?: string; keyword?: string; cursor?: string; limit?: number },
  options: CallOptions,
) => call('safe_box/files', request, options, readFilePage)

/** Without an item the call has failed, even if there is no error. */
export const fetchSafeBoxFile = (id: string, options: CallOptions) =>
  call('safe_box/file/info', { id }, options, ({ file }) => optional(readSafeBoxFile)(file))

/** Returns the id of the saved item. */
export const saveSafeBoxFile = (file: Wire.SafeBoxFileSaveRequest) =>
  call('safe_box/file/save', file, { isShowToast: true }, ({ id }) => text(id) || text(file.id))

/**
 * Works while the vault is closed, because uploads end then too. Returns an item with the new attachment alone. Its
 * address opens it only if the vault was open.
 */
export const addAttachment = (
  id: string,
  attachment: { media: Wire.SafeBoxMedia } | { file: Wire.SafeBoxAttachment },
) =>
  call(
    'safe_box/file/attachment/add',
    { id, ...attachment },
    { isShowToast: false, ...OWN_DATA },
    ({ media, file }) => readSafeBoxFile({ medias: media && [media], files: file && [file] }),
  )

/** Returns an address that opens the stored file for another hour. */
export const renewAddress = (url: string) =>
  call('tos/object/pre_signed_url', { url }, { isShowToast: false }, ({ pre_signed_url }) =>
    text(pre_signed_url),
  )

export const moveSafeBoxFile = (id: string, folder_id: string) =>
  call('safe_box/file/folder/update', { id, folder_id }, { isShowToast: true, retry: true })

/** Returns whether it is gone. */
export const deleteSafeBoxFile = (id: string) => callToDelete('safe_box/file/delete', { id })

const readTemplate = record({
  ...{ id: text, type: number, cover_url: text },
} satisfies FieldsOf<Wire.SafeBoxFileTemplate>)
export type SafeBoxFileTemplate = ReturnType<typeof readTemplate>

export const fetchSafeBoxFileTemplates = (options: CallOptions) =>
  call('safe_box/file_templates', {}, options, ({ templates }) => listOf(readTemplate)(templates))

/** Finds region, address, name and phone in a pasted text. */
export const extractSafeBoxAddress = (pasted: string) =>
  call(
    'safe_box/extract_address',
    { text: pasted },
    { isShowToast: true },
    record({
      ...{ region: text, detail_address: text, name: text, phone: text },
    } satisfies FieldsOf<Wire.ExtractedAddress>),
  )
