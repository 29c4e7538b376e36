/** Ordinary objects are open to whoever has their address, those of the vault only to signed requests. */
export const SLOTS = { open: 'files', vault: 'vault' } as const

/** A video's frame is kept beside it, under the video's key and this. */
export const FRAME = '?video/snapshot'

/** The fields of records that hold addresses of stored objects. All others hold what people have typed. */
const ADDRESS_FIELDS = new Set([
  'avatar',
  'url',
  'cover_url',
  'cover_thumbnail_url',
  'image_url',
  'image_urls',
  'icon_url',
])

/** On whatever port the services listened when the address was written. */
const ADDRESS = new RegExp(`^http://127\\.0\\.0\\.1:\\d+/((?:${Object.values(SLOTS).join('|')})/[^?]+)(.*)`)

const keyIn = (address: unknown) => ADDRESS.exec(String(address))?.[1]

/** The keys of the stored objects to which a record belongs. */
export const keysIn = (record: object): string[] =>
  Object.entries(record).flatMap(([field, value]: [string, unknown]) => {
    if (ADDRESS_FIELDS.has(field)) return [value].flat().flatMap((address) => keyIn(address) ?? [])
    return typeof value === 'object' && value ? keysIn(value) : []
  })

/** For `JSON.parse`: addresses of stored objects follow the port on which the services now listen. */
export function followPort(webOrigin: string, isStored: (key: string) => boolean) {
  const follow = (address: unknown) => {
    const [, key, query] = ADDRESS.exec(String(address)) ?? []
    return key && isStored(key) ? `${webOrigin}/${key}${query}` : address
  }
  return (field: string, value: unknown) => {
    if (!ADDRESS_FIELDS.has(field)) return value
    return Array.isArray(value) ? value.map(follow) : follow(value)
  }
}
