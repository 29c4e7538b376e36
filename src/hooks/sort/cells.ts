import type { Rectangle } from '@/kit/elements'

export interface Point {
  x: number
  y: number
}

const contains = ({ left, top, right, bottom }: Rectangle, { x, y }: Point, margin = 0): boolean =>
  left - margin <= x && x <= right + margin && top - margin <= y && y <= bottom + margin

/** The first cell that contains the point, otherwise the cell with the nearest centre; -1 without cells. */
export function findNearestCellIndex(cells: readonly Rectangle[], point: Point): number {
  const hit = cells.findIndex((cell) => contains(cell, point))
  if (hit >= 0) return hit
  const distances = cells.map(({ left, top, width, height }) =>
    Math.hypot(left + width / 2 - point.x, top + height / 2 - point.y),
  )
  return distances.indexOf(Math.min(...distances))
}

/** The finger must leave a cell by this distance, in px, so that a trembling finger moves nothing. */
const MARGIN = 4

/** The cell under the finger. `current` is the last one. */
export function findDropCell(cells: readonly Rectangle[], point: Point, current: number): number {
  const cell = cells[current]
  return cell && contains(cell, point, MARGIN) ? current : findNearestCellIndex(cells, point)
}

/** Converts a point of the window to a point in the list's content, including what is scrolled away. */
export function pointInList({ x, y }: Point, list: Element): Point {
  const { left, top } = list.getBoundingClientRect()
  return { x: x - left + list.scrollLeft, y: y - top + list.scrollTop }
}

export function measureCells(elements: readonly Element[], list: Element): Rectangle[] {
  return elements.map((element) => {
    const { width, height, ...position } = element.getBoundingClientRect().toJSON() as DOMRect
    const { x, y } = pointInList(position, list)
    return new DOMRect(x, y, width, height)
  })
}
