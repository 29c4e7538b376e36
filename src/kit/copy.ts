/** Values that leave a place travel as copies, functions left out, as they would between a phone's engines. */
export function copyOf<T>(value: T): T {
  return value === undefined ? value : (JSON.parse(JSON.stringify(value) ?? 'null') as T)
}
