/** In pixels of the picture. */
export interface Size {
  width: number
  height: number
}
export interface CropArea extends Size {
  x: number
  y: number
}
/** The edges that a handle pulls: -1 the left or upper one, 1 the right or lower one, 0 none. */
export interface Handle {
  x: -1 | 0 | 1
  y: -1 | 0 | 1
}

const clamp = (value: number, least: number, most: number) => Math.max(Math.min(value, most), Math.min(least, most))

export function largestArea({ width, height }: Size, isSquare: boolean): CropArea {
  if (!isSquare) return { x: 0, y: 0, width, height }
  const side = Math.min(width, height)
  return { x: (width - side) / 2, y: (height - side) / 2, width: side, height: side }
}

export const moveArea = (area: CropArea, byX: number, byY: number, picture: Size): CropArea => ({
  ...area,
  x: clamp(area.x + byX, 0, picture.width - area.width),
  y: clamp(area.y + byY, 0, picture.height - area.height),
})

/** Pulls some edges; the others stay where they are, and the area inside the picture. */
export function resizeArea(
  area: CropArea,
  handle: Handle,
  byX: number,
  byY: number,
  { picture, isSquare, smallest }: { picture: Size; isSquare: boolean; smallest: number },
): CropArea {
  const room = {
    width: handle.x < 0 ? area.x + area.width : picture.width - area.x,
    height: handle.y < 0 ? area.y + area.height : picture.height - area.y,
  }
  let width = area.width + handle.x * byX
  let height = area.height + handle.y * byY
  if (isSquare) {
    width = height = Math.max(width, height)
    room.width = room.height = Math.min(room.width, room.height)
  }
  width = clamp(width, smallest, room.width)
  height = clamp(height, smallest, room.height)
  return {
    x: handle.x < 0 ? area.x + area.width - width : area.x,
    y: handle.y < 0 ? area.y + area.height - height : area.y,
    width,
    height,
  }
}
