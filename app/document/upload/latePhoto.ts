/** A photo that was taken while the device had ended the app. It goes where it was taken for. */
import { deviceCamera, type DevicePicture } from '@/device/camera'
import type { Id } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { PHOTO_UNDER_WAY } from '@/shell/storage/keys'
import { zvStorage } from '@/shell/storage/zvStorage'
import { userServices } from '@/shell/subjects'
import { addToKept } from '@/ui/modal/keptForm'
import type { FormDocumentRef } from '../data/DocumentMetadata'
import { MimeTypeService } from '../data/MimeTypeService'
import type { DocumentForUploadResult } from './DocumentForUploadResult'
import { showUnknownFailure } from './uploadFailures'

/** What outlives the app: a photo for anything else is gone with its dialog, which its user is told. */
export interface PhotoPlaces {
  /** The draft of a message or comment. */
  draft: Id
  /** The question of a form. */
  form: FormDocumentRef
  /** What is kept of an editor, which takes the photo as `picked`. */
  editor: string
  /** The same, which takes it as `added` to its files. */
  files: string
}
export type PhotoPlace = Partial<PhotoPlaces>
type Take<Place> = (place: Place, photo: DocumentForUploadResult) => unknown

const takers: { [Kind in keyof PhotoPlaces]?: Take<PhotoPlaces[Kind]> } = {}

export const pictureFrom = ({ uri, format }: DevicePicture): DocumentForUploadResult => ({
  fileInfo: MimeTypeService.lookupFileInfo(`Image.${format}`),
  uri,
})

/** Remembers with the user's own words where the photo goes that they are taking: nobody else gets it. */
export const note = (place?: PhotoPlace) => zvStorage.set(PHOTO_UNDER_WAY, UserService.signedIn() ? place : undefined)

export async function bring({ draft, form, editor, files }: PhotoPlace, photo: DocumentForUploadResult) {
  await userServices.started // with those who take it
  if (draft) takers.draft?.(draft, photo)
  if (form) takers.form?.(form, photo)
  if (editor) addToKept(editor, { picked: photo })
  if (files) addToKept(files, { added: photo })
}

function arrived(picture: DevicePicture) {
  const place = zvStorage.p[PHOTO_UNDER_WAY] as PhotoPlace | undefined
  if (!place) return // somebody else has taken it
  note()
  const photo = pictureFrom(picture)
  if (Object.keys(place).length) void bring(place, photo)
  else void showUnknownFailure(photo.fileInfo.filename)
}

async function listen() {
  await userServices.started // what is written is there, and that of somebody else has gone
  await deviceCamera.onLatePhoto(arrived)
}

export const start = () => void listen().catch((error) => zvRemoteLogger.error('latePhoto: Error listening', error))

/** Each kind of place has one taker. */
export function takeFor<Kind extends keyof PhotoPlaces>(kind: Kind, take: Take<PhotoPlaces[Kind]>) {
  Object.assign(takers, { [kind]: take })
}
