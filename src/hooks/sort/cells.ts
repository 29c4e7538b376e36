import type { Rectangle } from '@/kit/elements'

export interface Point {
  x: number
  y: number
}

const contains = ({ left, top, right, bottom }: Rectangle, { x, y }: Point, margin = 0): boolean =>
  left - margin <= x && x <= right + margin && top - margin <= y && y <= bottom + margin

/** The first cell that contains the point, else the one whose centre is nearest; -1 without cells. */
export function findNearestCellIndex(cells: readonly Rectangle[], point: Point): number {
  const hit = cells.findIndex((cell) => contains(cell, point))
  if (hit >= 0) return hit
  const distances = cells.map(({ left, top, width, height }) =>
    Math.hypot(left + width / 2 - point.x, top + height / 2 - point.y),
  )
  return distances.indexOf(Math.min(...distances))
}

/** How far, in px, the finger must leave a cell before another one counts: a trembling finger moves nothing. */
const MARGIN = 4

/** The cell to drop into, for a finger that was last over the cell `current`. */
export function findDropCell(cells: readonly Rectangle[], point: Point, current: number): number {
  const cell = cells[current]
  return cell && contains(cell, point, MARGIN) ? current : findNearestCellIndex(cells, point)
}

/** A point of the window, counted from where the content of the list begins, however far it has scrolled. */
export function pointInList({ x, y }: Point, list: Element): Point {
  const { left, top } = list.getBoundingClientRect()
  return { x: x - left + list.scrollLeft, y: y - top + list.scrollTop }
}

export function measureCells(elements: readonly Element[], list: Element): Rectangle[] {
  return elements.map((element) => {
    const { width, height, ...place } = element.getBoundingClientRect().toJSON() as DOMRect
    const { x, y } = pointInList(place, list)
    return new DOMRect(x, y, width, height)
  })
}
