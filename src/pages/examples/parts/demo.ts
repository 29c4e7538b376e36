/** What the three demos share: each shows the same interactions by another technique. */
export const TABS = [
  { title: '推荐', colour: '#ff4d4f' },
  { title: '关注', colour: '#faad14' },
  { title: '同城', colour: '#52c41a' },
  { title: '热榜', colour: '#1890ff' },
] as const
/** From one tab to the next, in layout units. */
export const TAB_WIDTH = 140

const FLIGHT = 800
const THROW_DISTANCE = 150

/** Where a card flies that was let go at this distance from its place, in px; undefined if it comes back. */
export const flightOf = (x: number, y: number): { x: number; y: number } | undefined =>
  Math.abs(x) > THROW_DISTANCE ? { x: Math.sign(x) * FLIGHT, y: (y * FLIGHT) / Math.abs(x) } : undefined

const SPREAD = 240

/** A whole number of px from -120 to 119. */
export const randomOffset = (): number => Math.floor(Math.random() * SPREAD) - SPREAD / 2

/** A box that shrinks and fades on its way to the side, in px. */
export const linkedStyle = (x: number) => ({
  transform: `translate(${x}px, 0px) scale(${1 - Math.min(Math.abs(x) / 500, 1)})`,
  opacity: 1 - Math.min(Math.abs(x) / 400, 1),
})

/** Two cards while the upper one is `x` and `y` px away from its place. */
export const cardStyles = (x: number, y: number, turn = x / 10) => {
  const part = Math.min(Math.abs(x) / 500, 1)
  return {
    top: { transform: `translate(${x}px, ${y}px) rotate(${turn}deg)` },
    below: { transform: `scale(${0.8 + 0.2 * part})`, opacity: 0.5 + 0.5 * part },
  }
}
