const PREFIX = 'tech'

/** Gives all events the same form of name: "navigationAction" and "navigation_action" become "techNavigationAction". */
export function normalizeEventName(name: string): string {
  const trimmed = name.trim()
  if (trimmed.startsWith(PREFIX)) return trimmed
  const words = trimmed.replace(/([a-z\d])([A-Z])/g, '$1 $2').match(/[a-z\d]+/gi) ?? ['Unknown', 'Event']
  return PREFIX + words.map((word) => word[0]!.toUpperCase() + word.slice(1).toLowerCase()).join('')
}
