/*
 * Serves and replaces the pictures of users, groups, group galleries and the organisation.
 * Requests for a picture's bytes end in `answerWith`, which turns a missing picture into a 404.
 * Uploads check the caller's rights first, then go through `readUpload` and `uploadedPicture`.
 * Gallery pictures become file records by `addOnce`; all others are stored by `setPicture` under a
 * key such as "user u1", one for each owner, so a new one replaces the old.
 */
import { Hono } from 'hono'
import type { User } from '@/user/data/User'
import { refuse, signedIn, signedInAdmin, signedInAs, type Call, type CallEnv } from '../frame/call'
import { chatOfCall, groupOfCall, managedGroupOfCall, ownGroupOfCall } from '../frame/membership'
import { full, originOf } from '../frame/ownAddress'
import { newId, touch, type Tenant } from '../frame/tenant'
import { answerOf, PORTRAIT } from './content'
import { mayRead } from './documents'
import { addOnce, filesOfGroup, findFile, readUpload, type StoredFile } from './files'
import { findPicture, setPicture, uploadedPicture, type OwnPicture } from './ownPictures'

export const imageService = new Hono<CallEnv>()

/** By the last word of the address. */
export const WIDTHS: Record<string, number> = { avatar: 120, small: 160, medium: 410, preview: 1200 }

/**
 * Takes undefined as well, so that callers can pass on a failed search or a refused right as it
 * is.
 */
export async function answerWith(call: Call, picture: OwnPicture | StoredFile | undefined, width: number) {
  if (!picture) return refuse(404, 'no picture')
  // the address changes with the picture, except while the client doesn't know its date
  const hasDate = /^\d+$/.test(call.req.query('last_modified') ?? '') || 'galleryId' in picture
  // A week for gallery files and dated addresses. Otherwise the browser must ask again before it
  // uses its copy, as a new picture may stand at the same address.
  const cacheControl = hasDate ? 'private, max-age=604800' : 'no-cache'
  const { size, partOf } = await answerOf(picture, width)
  return call.body(partOf(), 200, {
    'Content-Type': picture.mimeType,
    'Content-Length': `${size}`,
    'Cache-Control': cacheControl,
  })
}

imageService.get('/user/:userId/:size{avatar|preview}', (call) => {
  const { tenant } = signedIn(call)
  const { userId, size } = call.req.param()
  // A deleted user's picture is answered like a missing one, even if it is still stored.
  const isDeleted = tenant.users.get(userId)?.state === 'DELETED'
  const picture = isDeleted ? undefined : findPicture(tenant, `user ${userId}`)
  return answerWith(call, picture, Math.min(WIDTHS[size]!, PORTRAIT))
})

imageService.get('/group/:groupId/:size{avatar|preview}', (call) => {
  // The second check runs only when the first gives no group.
  const { tenant, group } = managedGroupOfCall(call) ?? groupOfCall(call)
  return answerWith(call, findPicture(tenant, `group ${group.id}`), Math.min(WIDTHS[call.req.param('size')]!, PORTRAIT))
})

imageService.get('/group/:groupId/gallery/metadata', (call) => {
  const { tenant, group } = groupOfCall(call)
  // Deleted pictures stay in the list until the client's last one is found, as that one may be
  // deleted by now. With a, b (deleted) and c, asking after b still gives c.
  const pictures = filesOfGroup(tenant, group.id).filter(({ picture, unsent }) => picture && !unsent)
  // Gives -1 for a missing or unknown id, and the list then starts from its beginning.
  const last = pictures.findIndex(({ galleryId }) => galleryId === call.req.query('galleryId'))
  const later = pictures.slice(last + 1).filter(({ markedAsTrash }) => !markedAsTrash)
  return call.json({ imageMetadata: later.map(metadataOf) })
})

const metadataOf = ({ galleryId, width, height, uploadBy, uploadAt }: StoredFile) => ({
  galleryId,
  width,
  height,
  userId: uploadBy,
  uploadAt,
  takenAt: uploadAt,
})

imageService.get('/group/:groupId/gallery/:galleryId/:size{small|medium|preview}', (call) => {
  // A file that is deleted, no picture or not for this reader gives the same 404.
  const { tenant, me, group } = groupOfCall(call)
  const file = findFile(tenant, group.id, call.req.param('galleryId'))
  return answerWith(
    call,
    file?.picture && mayRead(tenant, me, file) ? file : undefined,
    WIDTHS[call.req.param('size')]!,
  )
})

/** A picture for the chat; a message names it afterwards. */
imageService.post('/group/:groupId/gallery/user/:userId/multipart', async (call) => {
  signedInAs(call, call.req.param('userId'))
  // Asked before the body is read, only for its refusal; the result isn't used.
  chatOfCall(call)
  const upload = await readUpload(call)
  const { tenant, me, group } = chatOfCall(call) // the rights may have changed during the upload
  // When the client repeats a `cmId` whose file is still there, that file comes back and the new
  // id is dropped. `unsent` keeps the picture out of the gallery's list, and lets `dropForgotten`
  // remove it.
  const file = addOnce(tenant, me, upload.cmId, {
    ...uploadedPicture(upload),
    galleryId: newId('i'),
    groupId: group.id,
    unsent: true,
    picture: true,
    filename: upload.filename,
    uploadBy: me.id,
  })
  return call.json({ imageMetadata: [metadataOf(file)] })
})

/**
 * Superiors need the tenant's setting, and can't change an admin's picture.
 */
const mayEditProfile = ({ properties }: Tenant, me: User, user: User) =>
  me.id === user.id || me.admin || (me.superior && properties.editUserProfileSuperiorEnabled && !user.admin)

imageService.post('/user/:userId', async (call) => {
  const { tenant, me } = signedIn(call)
  const user = tenant.users.get(call.req.param('userId')) ?? refuse(404, 'no such user')
  if (!mayEditProfile(tenant, me, user)) refuse(400, 'not your own picture')
  // The upload is read and checked before anything is stored: if it is refused, the old picture
  // stays and the user isn't touched.
  setPicture(tenant, `user ${user.id}`, uploadedPicture(await readUpload(call)))
  touch(user)
  return call.json({})
})

imageService.post('/group/:groupId', async (call) => {
  const { tenant, group } = managedGroupOfCall(call) ?? ownGroupOfCall(call)
  setPicture(tenant, `group ${group.id}`, uploadedPicture(await readUpload(call)))
  touch(group)
  return call.json({})
})

/** The organisation's own pictures: its icon, and those of select options. Signed-out pages show them too. */
async function addOwnPicture(call: Call) {
  const { tenant } = signedInAdmin(call)
  const picture = uploadedPicture(await readUpload(call))
  // A new id each time, so earlier pictures keep their addresses.
  const id = newId('p')
  setPicture(tenant, `app ${id}`, picture)
  const { tenantKey } = tenant.properties
  return { tenant, address: `/service/image/v1/app/picture/${id}?X-TENANT-KEY=${encodeURIComponent(tenantKey)}` }
}

// Needs no sign-in. The "app " before the id keeps this address from reaching pictures of users or
// groups.
imageService.get('/app/picture/:pictureId', (call) =>
  answerWith(call, findPicture(call.get('tenant'), `app ${call.req.param('pictureId')}`), WIDTHS.preview!),
)

imageService.post('/app/icon', async (call) => {
  const { tenant, address } = await addOwnPicture(call)
  tenant.properties.iconURL = address
  return call.json({})
})

imageService.delete('/app/icon', (call) => {
  // Only the reference goes; the picture itself stays under its address.
  delete signedInAdmin(call).tenant.properties.iconURL
  return call.body(null, 204)
})

imageService.post('/app/field/attribute/image', async (call) => {
  const { address } = await addOwnPicture(call)
  // The client learns the address from the header alone, as the body is empty.
  return call.json({}, 200, { Location: full(originOf(call), address)! })
})
