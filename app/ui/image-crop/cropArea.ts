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

/** The largest area in the middle of the picture: all of it, unless the area keeps a shape, which is its width for a height of 1. */
export function largestArea(picture: Size, shape?: number): CropArea {
  const width = shape ? Math.min(picture.width, picture.height * shape) : picture.width
  const height = shape ? width / shape : picture.height
  return { x: (picture.width - width) / 2, y: (picture.height - height) / 2, width, height }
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
  { picture, shape, smallest }: { picture: Size; shape?: number; smallest: number },
): CropArea {
  const room = {
    width: handle.x < 0 ? area.x + area.width : picture.width - area.x,
    height: handle.y < 0 ? area.y + area.height : picture.height - area.y,
  }
  let width = area.width + handle.x * byX
  let height = area.height + handle.y * byY
  if (shape) {
    width = clamp(
      Math.max(width, height * shape),
      smallest * Math.max(shape, 1),
      Math.min(room.width, room.height * shape),
    )
    height = width / shape
  } else {
    width = clamp(width, smallest, room.width)
    height = clamp(height, smallest, room.height)
  }
  return {
    x: handle.x < 0 ? area.x + area.width - width : area.x,
    y: handle.y < 0 ? area.y + area.height - height : area.y,
    width,
    height,
  }
}
