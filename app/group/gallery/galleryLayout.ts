import type { GalleryItem } from './GalleryItem'

/** A line of the grid: pictures, or the heading of a month with its first picture. */
interface GalleryRow {
  key: string
  top: number
  height: number
  items: readonly GalleryItem[]
  isHeading: boolean
}
export interface GalleryLayout {
  rows: GalleryRow[]
  /** Width and height of a picture. */
  cell: number
  height: number
}

export const GAP = 4
const HEADING = 52

export function columnsFor(width: number) {
  if (width < 530) return 3
  return width < 768 ? 4 : 5
}

function monthOf({ uploadDate }: GalleryItem) {
  const date = new Date(uploadDate)
  return date.getFullYear() * 12 + date.getMonth()
}

/** Where each line of the grid stands, all known before any is drawn: nothing jumps while the user scrolls. */
export function layOut(items: readonly GalleryItem[], width: number): GalleryLayout {
  const columns = columnsFor(width)
  const cell = (width - GAP * (columns - 1)) / columns
  const rows: GalleryRow[] = []
  let top = 0
  const add = (first: GalleryItem, rowItems: readonly GalleryItem[], isHeading: boolean) => {
    const height = isHeading ? HEADING : cell + GAP
    rows.push({ key: (isHeading ? 'month ' : '') + first.galleryId, top, height, items: rowItems, isHeading })
    top += height
  }
  const months = items.map(monthOf)
  for (let at = 0; at < items.length;) {
    const first = items[at]!
    if (months[at] !== months[at - 1]) add(first, [first], true)
    let end = at + 1
    while (end - at < columns && months[end] === months[at]) end++
    add(first, items.slice(at, end), false)
    at = end
  }
  return { rows, cell, height: top }
}

/** The place of the line at a height. */
function rowAt({ rows }: GalleryLayout, height: number) {
  let [low, high] = [0, rows.length - 1]
  while (low < high) {
    const middle = Math.ceil((low + high) / 2)
    if (rows[middle]!.top <= height) low = middle
    else high = middle - 1
  }
  return low
}

export const rowsBetween = (layout: GalleryLayout, top: number, bottom: number) =>
  layout.rows.slice(rowAt(layout, top), rowAt(layout, bottom) + 1)

/** Where a place in the old layout is in the new one: the same picture stays in sight. */
export function samePlace(before: GalleryLayout, after: GalleryLayout, top: number) {
  const row = before.rows[rowAt(before, top)]
  const index = row?.items[0]?.galleryId
  const moved = after.rows.find(
    ({ items, isHeading }) => !isHeading && items.some(({ galleryId }) => galleryId === index),
  )
  if (!row || !moved) return top
  return moved.top + (row.isHeading ? -row.height : 0) + Math.min(top - row.top, moved.height)
}
