/*
 * Serves the items of the vault: lists, shows, saves, moves and deletes them, and takes pasted
 * addresses apart. Reads go through visibleItems, which follows the owner being looked at and
 * narrows the result for heirs, while changes fetch the record with caller.own. Attachments pass
 * through keep on the way in, which leaves plain addresses in the state, and through itemView on
 * the way out, which signs them. So a signed address that the app sends back still finds its
 * stored entry.
 */
import {
  type ExtractedAddress,
  SAFE_BOX_FILE_TEMPLATE_TYPE,
  type SafeBoxAttachment,
  type SafeBoxFile,
  type VaultItemCalls,
} from '../../../contract/vault'
import { defaultFolderId } from '../../records/accounts'
import { blankVaultItem } from '../../records/blanks'
import type { StoredFolder, VaultItem } from '../../records/records'
import { newId } from '../../records/secrets'
import { removeWithAll } from '../../records/state'
import { call, type Caller, type Handlers } from '../call'
import { type Form, id, list, maybe, oneOf, paged, text } from '../forms'
import { matches } from '../keywords'
import { isItemShared } from '../objects'
import { page } from '../paging'
import { badForm, notFound, refuse } from '../refusal'
import type { Whole } from '../views'
import { attachment, attachmentView, coverOf, keep, media, mediaView } from './attachments'

const LONGEST_TITLE = 50
/**
 * Longer text is cut to this length, not refused, before the patterns of extractAddress run over
 * it.
 */
const LONGEST_ADDRESS = 500

const title: Form<string> = (value) => {
  const trimmed = text(value).trim()
  // Spreading counts code points, so "😀" is one character here, where its length would be 2.
  return [...trimmed].length > LONGEST_TITLE ? refuse(`标题最多${LONGEST_TITLE}个字`) : trimmed
}

const visibleItems = ({ state, owner, isHeir }: Caller): VaultItem[] =>
  state.vaultItems.filter((item) => item.owner === owner.id && (!isHeir || isItemShared(state, item)))

/**
 * The cover is picked from the medias after mediaView, so its address is already signed and a
 * picture without a stored cover has its small version.
 */
function itemView({ backend, state }: Caller, item: VaultItem): Whole<SafeBoxFile> {
  const { id, title, content, template_type, created_at } = item
  const medias = item.medias.map((media) => mediaView(backend, media))
  return {
    id,
    title,
    content,
    template_type,
    created_at: Math.floor(created_at),
    folder: { id: item.folder, name: state.folders.get(item.folder)?.name },
    medias,
    files: item.files.map((file) => attachmentView(backend, file)),
    cover: coverOf(medias),
  }
}

/** "" names the default folder. */
const folderOf = (caller: Caller, id: string): StoredFolder =>
  caller.own(caller.state.folders, id || defaultFolderId(caller.user.id))

/**
 * Takes an address apart as people paste it: an 11-digit number is the phone, what ends in "省", "市", "区" or "县" the
 * region, a short word the name, and the rest the way to the door.
 */
function extractAddress(text: string): ExtractedAddress {
  // The lookarounds demand exactly 11 digits: a longer number, such as an order number, holds no
  // phone.
  const phone = /(?<!\d)1\d{10}(?!\d)/.exec(text)?.[0] ?? ''
  const words = text.replace(phone, ' ').replace(/[\s,，;；:：]+/g, ' ')
  // A "市" or "区" after "小", "社" or "超" ends no region, so "小区", "社区" and "超市" stay in the rest.
  // "张三 13800000001 广东省深圳市南山区科技园1号" gives the region "广东省深圳市南山区", and leaves "张三" and "科技园1号" for
  // the steps below.
  const region = /(?:\S*(?:[省县]|(?<![小社超])[市区]) ?)+/.exec(words)?.[0] ?? ''
  const others = words.replace(region, ' ').split(' ').filter(Boolean)
  // The last word of two to four Chinese characters wins. "科技园1号" has a digit, so "张三" is the name
  // and the other becomes detail_address.
  const name = others.findLast((word) => /^\p{Script=Han}{2,4}$/u.test(word)) ?? ''
  const detail_address = others.filter((word) => word !== name).join('')
  return { region: region.replaceAll(' ', ''), detail_address, name, phone }
}

/**
 * Runs after keep, so a time that was sent or already stored wins, and only a file without one
 * gets the present time.
 */
const withTime = (file: SafeBoxAttachment, now: number) => ({ ...file, created_at: file.created_at ?? now })

export const vaultItems: Handlers<VaultItemCalls> = {
  'safe_box/files': call(
    { ...paged, folder_id: text, keyword: text },
    ({ folder_id, keyword, ...request }, caller) => {
      // An empty folder_id means every folder here, unlike in folderOf, where it means the default
      // one.
      const found = visibleItems(caller).filter(
        ({ folder, title, content }) =>
          (!folder_id || folder === folder_id) && matches(keyword, title, content),
      )
      // Views are built after paging, so addresses are signed just for the rows that are answered.
      const { rows, next_cursor } = page(found, request, ({ created_at }) => [created_at])
      return { files: rows.map((item) => itemView(caller, item)), cursor: next_cursor }
    },
  ),

  'safe_box/file/info': call({ id }, ({ id }, caller) => {
    // Searching the visible items gives an heir the same answer for an item not shared with him as
    // for an unknown id.
    const item = visibleItems(caller).find((one) => one.id === id)
    if (!item) throw notFound()
    return { file: itemView(caller, item) }
  }),

  'safe_box/file/save': call(
    {
      id: text,
      folder_id: text,
      title,
      content: text,
      template_type: oneOf(SAFE_BOX_FILE_TEMPLATE_TYPE),
      medias: maybe(list(media)),
      files: maybe(list(attachment)),
    },
    ({ id, folder_id, medias, files, ...content }, caller) => {
      const { state, user, now, instant } = caller
      // With an id the user's own item is the base, without one a blank item under a new id. The
      // fields of the form are then laid over it.
      const item = id
        ? caller.own(state.vaultItems, id)
        : { ...blankVaultItem, id: newId(), owner: user.id, folder: '', created_at: instant }
      const folder = folderOf(caller, folder_id).id
      // Adding under a known id replaces the record. A list that is left out keeps the stored one,
      // while an empty list clears it. is_withheld lasts only as long as the item stays in its
      // folder.
      state.vaultItems.add({
        ...item,
        ...content,
        folder,
        is_withheld: item.is_withheld && folder === item.folder,
        medias: medias?.map((media) => keep(caller, media, item.medias)) ?? item.medias,
        files: files?.map((file) => withTime(keep(caller, file, item.files), now)) ?? item.files,
      })
      return { id: item.id }
    },
  ),

  // Uploads end when they do: this one also works while the vault is closed. Then it tells only what was sent.
  'safe_box/file/attachment/add': call(
    { id, media: maybe(media), file: maybe(attachment) },
    ({ id, media, file }, caller) => {
      const { backend, state, vaultToken, now } = caller
      const { medias, files } = caller.own(state.vaultItems, id)
      // Both sides hold the plain address by now, since keep has turned the sent one into it.
      const sameAs = (entry: { url?: string }) => (other: { url?: string }) => other.url === entry.url
      if (media) {
        const sent = keep(caller, media, [])
        const known = medias.find(sameAs(sent))
        // An address already in the item is not added again, so a repeated call changes nothing
        // and the stored entry keeps its fields.
        if (!known) state.vaultItems.change(id, { medias: [...medias, sent] })
        // Without a vault token the answer is built from what was sent, not from the known entry,
        // whose other fields would tell something of the closed vault.
        return { media: vaultToken ? mediaView(backend, known ?? sent) : sent }
      }
      // Reached only without media: if both are sent, the file is ignored, and if neither is, the
      // form is refused.
      if (!file) throw badForm()
      const sent = withTime(keep(caller, file, []), now)
      const known = files.find(sameAs(sent))
      if (!known) state.vaultItems.change(id, { files: [...files, sent] })
      return { file: vaultToken ? attachmentView(backend, known ?? sent) : sent }
    },
  ),

  'safe_box/file/folder/update': call({ id, folder_id: text }, ({ id, folder_id }, caller) => {
    const { vaultItems } = caller.state
    const folder = folderOf(caller, folder_id).id
    // Moving an item by this call ends its withholding, even when the folder stays the same. From
    // then on the sharing of its folder counts for it again.
    vaultItems.change(caller.own(vaultItems, id).id, { folder, is_withheld: false })
  }),

  'safe_box/file/delete': call({ id }, ({ id }, caller) =>
    removeWithAll(caller.state, caller.own(caller.state.vaultItems, id).id),
  ),

  'safe_box/file_templates': call({}, (_, { backend }) => ({
    templates: Object.values(SAFE_BOX_FILE_TEMPLATE_TYPE).map((type) => ({
      id: String(type),
      type,
      cover_url: `${backend.webOrigin}/vault-templates/${type}.svg`,
    })),
  })),

  'safe_box/extract_address': call({ text }, ({ text }) => extractAddress(text.slice(0, LONGEST_ADDRESS))),
}
