/** The object storage: keys, addresses, who may read and write. The routes stand in `server/storage`. */
import { createHmac } from 'node:crypto'
import type { Backend } from '../records/backend'
import { SLOTS } from '../records/objects'
import type { StoredObject, VaultItem } from '../records/records'
import { hashOf, newId, readJwt, signJwt } from '../records/secrets'
import type { State } from '../records/state'
import type { Caller } from './call'

const SIGNATURE_LIFE = 3600

/** Vault objects are sealed at rest; an upload without this header is refused. */
export const VAULT_HEADERS = { 'x-tos-server-side-encryption': 'kms' }

/** What a temporary credential allows: to write into its user's folder. It travels inside the security token. */
interface StorageRight {
  session: string
  prefix: string
  exp: number
  /** As long as this vault token is good, the owner's own vault may be read. */
  vaultToken?: string
  /** Under this inherit grant shared objects of another user may be read. */
  grant?: string
}

export function newCredential(caller: Caller, isVault: boolean) {
  const { backend, state, user, session, headers, vaultToken, testator, now } = caller
  const prefix = `${isVault ? SLOTS.vault : SLOTS.open}/${user.id}`
  const exp = now + state.settings.credential_life
  const grant = testator && hashOf(headers.get('inherit-token')!)
  const right: StorageRight = { session: session!.id, prefix, exp, vaultToken: vaultToken?.id, grant }
  return {
    endpoint: backend.webOrigin,
    region: 'local',
    bucket: 'mivra',
    access_key: `AK${newId()}`,
    secret_key: newId(),
    security_token: signJwt(right, state.settings.token_secret),
    expire_time: String(exp),
    object_key_prefix: prefix,
    headers: isVault ? VAULT_HEADERS : {},
  }
}

/** Nothing when the token isn't ours, or its session has ended. A session outlives its access tokens. */
export function rightOf({ state }: Backend, securityToken: string): StorageRight | undefined {
  const right = readJwt(securityToken, state.settings.token_secret) as Partial<StorageRight> | undefined
  return state.sessions.has(right?.session ?? '') ? (right as StorageRight) : undefined
}

/** An address as records keep it: without signature and other queries. */
export const plainAddress = (url: string) => url.split('?')[0]!

export function objectAt({ state, webOrigin }: Backend, url: string): StoredObject | undefined {
  const address = plainAddress(url)
  return address.startsWith(`${webOrigin}/`)
    ? state.objects.get(address.slice(webOrigin.length + 1))
    : undefined
}

/** An heir sees what lies in shared folders. */
export const isItemShared = ({ folders }: State, { folder, is_withheld }: VaultItem): boolean =>
  !is_withheld && folders.get(folder)?.is_inherit === true

const signature = ({ state }: Backend, key: string, expires: string) =>
  createHmac('sha256', state.settings.token_secret).update(`${key}\n${expires}`).digest('hex')

/** An address that opens a vault object for an hour; other addresses stay as they are. */
export function signedAddress(backend: Backend, url: string): string {
  const object = objectAt(backend, url)
  if (!object?.is_vault) return url
  const expires = String(Math.floor(backend.now() / 1000) + SIGNATURE_LIFE)
  const query = new URLSearchParams({
    'X-Tos-Algorithm': 'TOS4-HMAC-SHA256',
    'X-Tos-Expires': expires,
    'X-Tos-Signature': signature(backend, object.id, expires),
  })
  return `${plainAddress(url)}?${query}`
}

export function isSigned(backend: Backend, key: string, query: URLSearchParams): boolean {
  const expires = query.get('X-Tos-Expires') ?? ''
  return (
    query.get('X-Tos-Signature') === signature(backend, key, expires) &&
    Number(expires) * 1000 > backend.now()
  )
}

/** Whether the object belongs to a vault item that its owner shares with his heirs. */
export const isShared = ({ state, webOrigin }: Backend, object: StoredObject): boolean =>
  state.vaultItems
    .filter((item) => item.owner === object.owner && isItemShared(state, item))
    .flatMap(({ medias, files }) => [...medias, ...files])
    .some((entry) => Object.values(entry).includes(`${webOrigin}/${object.id}`))

/** Puts a drawn picture among the owner's photos, or into his vault, and gives its address. */
export function putPicture(
  state: State,
  { webOrigin }: { webOrigin: string },
  owner: string,
  drawing: string,
  slot: keyof typeof SLOTS = 'open',
): string {
  const id = `${SLOTS[slot]}/${owner}/${drawing.replace(':', '-')}.png`
  state.objects.mark({ id, owner, is_vault: slot === 'vault', mime: 'image/png', size: 0, drawing }, true)
  return `${webOrigin}/${id}`
}
