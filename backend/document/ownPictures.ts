import { refuse } from '../frame/call'
import { LargeMap } from '../frame/store/large'
import { ownRecords, type Tenant } from '../frame/tenant'
import type { Content, Drawing } from './content'
import type { Upload } from './files'
import { imageFormatOf } from './imageFormat'

/** The one picture that a person, a group … has. */
export interface OwnPicture {
  mimeType: string
  content: Content
}

const picturesOf = ownRecords('pictures', () => new LargeMap<OwnPicture>())

/** `owner` names the kind of record and its id: "user u1". */
export const findPicture = (tenant: Tenant, owner: string) => picturesOf(tenant).get(owner)
export const setPicture = (tenant: Tenant, owner: string, picture: OwnPicture) =>
  void picturesOf(tenant).set(owner, picture)
export const dropPicture = (tenant: Tenant, owner: string) => void picturesOf(tenant).delete(owner)

/** The app makes pictures of people and things smaller than this, but for those that move. Lists show many at once. */
const MOST_PIXELS = 10_000_000

export function uploadedPicture({ bytes, content }: Upload) {
  const format = imageFormatOf(bytes) ?? refuse(400, 'not a picture')
  if (format.width * format.height > MOST_PIXELS) refuse(413, 'too many pixels')
  return { ...format, content }
}

export const drawnPicture = (content: Drawing) => ({ mimeType: 'image/png', content })
