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

export function uploadedPicture({ bytes }: Upload) {
  const format = imageFormatOf(bytes) ?? refuse(400, 'not a picture')
  return { ...format, content: bytes }
}

export const drawnPicture = (content: Drawing) => ({ mimeType: 'image/png', content })
