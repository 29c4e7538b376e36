/** The object storage: keys, addresses, who may read and write. The routes stand in `sites/storage.ts`. */
import { createHmac } from 'node:crypto'
import { existsSync, readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Backend } from './backend'
import type { Caller } from './call'
import type { StoredObject } from './records'
import { hashOf, newId, readJwt, signJwt } from './secrets'

/** Ordinary objects are open to whoever has their address, those of the vault only to signed requests. */
export const SLOTS = { open: 'files', vault: 'vault' } as const

const SIGNATURE_LIFE = 3600

/** Vault objects are sealed at rest; an upload without this header is refused. */
export const VAULT_HEADERS = { 'x-tos-server-side-encryption': 'kms' }

/** What a temporary credential allows. It travels inside the security token. */
interface StorageRight {
  prefix: string
  exp: number
  /** Under this inherit grant shared objects of another user may be read. */
  grant?: string
}

export function newCredential({ backend, state, user, headers, testator, now }: Caller, isVault: boolean) {
  const prefix = `${isVault ? SLOTS.vault : SLOTS.open}/${user.id}`
  const exp = now + state.settings.credential_life
  const grant = testator && hashOf(headers.get('inherit-token')!)
  const right: StorageRight = { prefix, exp, grant }
  return {
    endpoint: backend.webOrigin,
    region: 'local',
    bucket: 'mivra',
    access_key: `AK${newId()}`,
    secret_key: newId(),
    security_token: signJwt(right, state.secrets.token_secret),
    expire_time: String(exp),
    object_key_prefix: prefix,
    headers: isVault ? VAULT_HEADERS : {},
  }
}

export const rightOf = ({ state }: Backend, securityToken: string) => {
  const right = readJwt(securityToken, state.secrets.token_secret) as Partial<StorageRight> | undefined
  return right?.prefix ? (right as StorageRight) : undefined
}

/** An address as records keep it: without signature and other queries. */
export const plainAddress = (url: string) => url.split('?')[0]!

export function objectAt({ state, webOrigin }: Backend, url: string): StoredObject | undefined {
  const address = plainAddress(url)
  return address.startsWith(`${webOrigin}/`)
    ? state.objects.get(address.slice(webOrigin.length + 1))
    : undefined
}

const signature = ({ state }: Backend, key: string, expires: string) =>
  createHmac('sha256', state.secrets.token_secret).update(`${key}\n${expires}`).digest('hex')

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

/** Whether the object lies in a vault folder that its owner shares with his heirs. */
export const isShared = (backend: Backend, object: StoredObject): boolean =>
  Boolean(
    backend.state.vaultItems.find(
      ({ owner, folder, medias, files }) =>
        owner === object.owner &&
        backend.state.folders.get(folder)?.is_inherit === true &&
        [...medias, ...files].some((entry) =>
          Object.values(entry).includes(`${backend.webOrigin}/${object.id}`),
        ),
    ),
  )

/** Files whose record is gone, with their owner's account perhaps, go at the next start. */
export function removeOrphans(backend: Backend): void {
  const folder = join(backend.dataFolder, 'objects')
  const known = new Set([...backend.state.objects.keys()].map(hashOf))
  for (const name of existsSync(folder) ? readdirSync(folder) : [])
    if (!known.has(name)) rmSync(join(folder, name))
}

/** Where the bytes lie; keys come from outside and never name a path. */
export const fileOf = ({ dataFolder }: Backend, key: string) => join(dataFolder, 'objects', hashOf(key))
