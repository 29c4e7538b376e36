/** A part of an address as it was before its encoding; what is no valid encoding stands for itself. */
export function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
