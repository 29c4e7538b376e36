/** Nine cards in a square. All lengths are in layout units. */
export interface MediaSortItem {
  id: string
  label: string
  /** The class with the card's colour. */
  theme: string
  /** The slot in which the card lies. */
  order: number
}

const CARDS = [
  ['海边', 'theme-ocean'],
  ['旅行', 'theme-sunset'],
  ['街角', 'theme-mint'],
  ['手作', 'theme-violet'],
  ['黄昏', 'theme-honey'],
  ['咖啡', 'theme-rose'],
  ['电影', 'theme-sky'],
  ['周末', 'theme-lime'],
  ['夜色', 'theme-space'],
] as const
const COLUMNS = 3
/** From one slot to the next. */
const SLOT = 192
const SLOTS = CARDS.map((_, slot) => slot)

export const createMediaItems = (): MediaSortItem[] =>
  CARDS.map(([label, theme], order) => ({ id: `media-sort-${order + 1}`, label, theme, order }))

/** The distance of a slot from the first one. */
export const getSlotPosition = (slot: number) => ({
  x: (slot % COLUMNS) * SLOT,
  y: Math.floor(slot / COLUMNS) * SLOT,
})

/** The slot nearest to a card that was moved by `x` and `y` from the slot `origin`; the first of equals. */
export function findNearestSlot(x: number, y: number, origin: number): number {
  const start = getSlotPosition(origin)
  const distances = SLOTS.map((slot) => {
    const position = getSlotPosition(slot)
    return Math.hypot(start.x + x - position.x, start.y + y - position.y)
  })
  return distances.indexOf(Math.min(...distances))
}

/** Moves a card to another slot. The cards between make room. */
export function reorderMediaItems(
  items: MediaSortItem[],
  id: string,
  source: number,
  target: number,
): MediaSortItem[] {
  const step = target > source ? -1 : 1
  const [first, last] = [Math.min(source, target), Math.max(source, target)]
  return items.map((item) => {
    if (item.id === id) return { ...item, order: target }
    return item.order >= first && item.order <= last ? { ...item, order: item.order + step } : item
  })
}
