import { refuse } from '../frame/call'
import { ownRecords, type Tenant } from '../frame/tenant'
import type { Bytes, Upload } from './files'
import { imageFormatOf } from './imageFormat'
import { drawHarbour, drawLandscape } from './pictures'
import { drawPortrait } from './portrait'

/** The one picture that a person, a group … has. */
export interface OwnPicture {
  mimeType: string
  /** Drawn pictures come in the width that is asked for, uploaded ones as they are. */
  read: (width: number) => Bytes
}

const picturesOf = ownRecords(() => new Map<string, OwnPicture>())

/** `owner` names the kind of record and its id: "user u1". */
export const findPicture = (tenant: Tenant, owner: string) => picturesOf(tenant).get(owner)
export const setPicture = (tenant: Tenant, owner: string, picture: OwnPicture) =>
  void picturesOf(tenant).set(owner, picture)

export function uploadedPicture({ bytes }: Upload) {
  const format = imageFormatOf(bytes) ?? refuse(400, 'not a picture')
  return { ...format, read: () => bytes }
}

/** Draws each size once, when it is first asked for. */
function drawnPicture(draw: (width: number) => Bytes): OwnPicture {
  const drawn = new Map<number, Bytes>()
  const read = (width: number) => {
    if (!drawn.has(width)) drawn.set(width, draw(width))
    return drawn.get(width)!
  }
  return { mimeType: 'image/png', read }
}

export const portrait = (seed: number, hasLongHair = false) =>
  drawnPicture((size) => drawPortrait(seed, hasLongHair, size))

/** A landscape; `proportion` is height by width. */
export const landscapePicture = (seed: number, proportion = 1) =>
  drawnPicture((width) => drawLandscape(seed, width, Math.round(width * proportion)))

export const harbourPicture = (seed: number, proportion = 1) =>
  drawnPicture((width) => drawHarbour(seed, width, Math.round(width * proportion)))
