/** JSON copy, without functions, so that receivers can't change the sender's data. */
export function copyOf<T>(value: T): T {
  return value === undefined ? value : (JSON.parse(JSON.stringify(value) ?? 'null') as T)
}
