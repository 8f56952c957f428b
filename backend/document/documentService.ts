/*
 * Answers the HTTP calls that list, describe, change, delete, upload and deliver documents in
 * groups, channels, templates and dispatches. Reading a single document goes through `fileOfCall`,
 * changing one in a group through `ownDocumentOfCall`, and each upload through `takeUpload`, which
 * asks a `check` from its route where the file goes. Many addresses share one handler, so the path
 * itself carries meaning: the step after `/v1/` gives the kind of place, `/public` at the end
 * applies the visitors' rules, and `/stream` alters how a file is delivered. Renaming an address
 * can therefore change who may see or add what.
 */
import { Hono } from 'hono'
import type { Id } from '@/shell/records'
import { bodyOf, isRecord, nameFrom, refuse, signedInAs, textOf, textsOf, type Call, type CallEnv } from '../frame/call'
import { edit, noteEdit } from '../frame/edits'
import { chatOfCall, groupOfCall, isOwner, mayMakeEvents, membersOf } from '../frame/membership'
import { secretId, type Tenant } from '../frame/tenant'
import { checkRoom, takeRoom } from '../frame/unsent'
import { momentFrom } from '../frame/wallClock'
import { withdrawBadge } from '../notification/badges'
import { remindersIn } from '../notification/reminders'
import { sizeOf } from './content'
import {
  findPlace,
  isInLists,
  isPublic,
  kindOf,
  mayRead,
  metadataOf,
  withdrawReminders,
  type PlaceKind,
} from './documents'
import { feedFor } from './feeds'
import { answerWithFile } from './fileAnswer'
import {
  addOnce,
  allFiles,
  changeFile,
  fileOf,
  filesOfGroup,
  findFile,
  nextVersionOf,
  readUpload,
  trashFile,
  type StoredFile,
} from './files'
import { imageFormatOf } from './imageFormat'

const MB = 1024 * 1024
/**
 * In megabytes: the limit for chat uploads, and for other uploads where the tenant sets none.
 */
const CHAT_LIMIT = 50

export const documentService = new Hono<CallEnv>()

/**
 * Pictures share the store with documents, so finding an id isn't enough. Trashed files count as
 * gone here, though the feed of a user still reports them.
 */
const isDocument = ({ picture, markedAsTrash }: StoredFile) => !picture && !markedAsTrash

/**
 * Whether a file lies where the address says. It needn't name every step below the owner: previews of forms keep old
 * files.
 */
const liesIn = ({ groupId, owner }: StoredFile, kind: string, id: Id) =>
  kind === 'group' ? groupId === id : owner !== undefined && kindOf(owner) === kind && owner.firstLevelKey === id

/** Whether the caller sees a document: as a visitor if the address says so. */
function isSeen(call: Call, file: StoredFile) {
  const [tenant, me] = [call.get('tenant'), call.get('me')]
  // With `/public` the visitors' rule decides even for somebody signed in; without it, a caller
  // who isn't signed in sees nothing.
  return call.req.path.endsWith('/public') ? isPublic(tenant, file) : me !== undefined && mayRead(tenant, me, file)
}

/** The file of a call, when the caller may see it. */
function fileOfCall(call: Call) {
  const tenant = call.get('tenant')
  const me = call.get('me')
  const { id = '', galleryId } = call.req.param() as { id?: Id; galleryId: Id }
  // `…/v1/channel/7/article/gallery/d1` gives `channel`. The service has to be mounted below
  // `/v1/`, or there is no second part to split.
  const kind = call.req.path.split('/v1/')[1]!.split('/')[0]!
  const file = fileOf(tenant, galleryId)
  // Addresses of dispatches name no place, so `id` is empty there and the type of the owner is
  // compared instead; `isSeen` still decides about the caller.
  const isHere = file && (kind === 'dispatch' ? file.owner?.type === 'dispatch_mapping' : liesIn(file, kind, id))
  // Missing, misplaced, trashed and forbidden files get the same answer, so it doesn't reveal that
  // a hidden document exists.
  return isHere && isDocument(file) && isSeen(call, file) ? { tenant, me, file } : refuse(404, 'no such document')
}

/* Lists and records */

documentService.get('/user/:userId', (call) => {
  const { tenant, me } = signedInAs(call, call.req.param('userId'))
  const { lastUpdate, isNews } = feedFor(tenant, me, call.req.query('lastUpdate'))
  // Trashed files stay in on purpose of the feed: `metadataOf` cuts them down to the news of their
  // deletion. Filtering them out would hide deletions from the caller.
  const changed = allFiles(tenant).filter(
    (file) => isInLists(file) && isNews(file.groupId, file.change!) && mayRead(tenant, me, file),
  )
  return call.json({ lastUpdate, documentMetadata: changed.map((file) => metadataOf(tenant, me, file)) })
})

documentService.get('/group/:groupId/gallery/metadata', (call) => {
  const { tenant, me, group } = groupOfCall(call)
  // The times are compared as text, strictly later than the one given. Without one, the empty text
  // sorts before any time and lets all files through.
  const createdAt = call.req.query('createdAt') ?? ''
  const files = filesOfGroup(tenant, group.id).filter(
    (file) => isInLists(file) && !file.markedAsTrash && file.uploadAt > createdAt && mayRead(tenant, me, file),
  )
  return call.json({ documentMetadata: files.map((file) => metadataOf(tenant, me, file)) })
})

const answerRecord = (call: Call) => {
  const { tenant, me, file } = fileOfCall(call)
  return call.json({ documentMetadata: metadataOf(tenant, me, file) })
}
documentService.get('/group/:id/gallery/:galleryId/event/metadata', answerRecord)
documentService.get('/template/:id/form/:formId/item/:itemId/gallery/:galleryId/metadata', answerRecord)
documentService.get('/channel/:id/article/gallery/:galleryId/metadata', answerRecord)
documentService.get('/channel/:id/article/gallery/:galleryId/metadata/public', answerRecord)

/** The documents of a post by their kind, in the order of the ids. */
async function answerPriorities(call: Call) {
  const { galleryIds, ...limits } = await bodyOf(call)
  const [tenant, me] = [call.get('tenant'), call.get('me')]
  // Ids that are unknown, lie in another channel or are hidden from the caller drop out silently,
  // so one stale id doesn't fail the whole call.
  const files = textsOf(galleryIds)
    .flatMap((id) => fileOf(tenant, id) ?? [])
    .filter((file) => isDocument(file) && liesIn(file, 'channel', call.req.param('channelId')!) && isSeen(call, file))
  // Image types not named here, such as `image/webp`, land among the documents, as do all other
  // types.
  const kinds = { images: /^image\/(jpeg|png|gif)$/, videos: /^video\// }
  const images = files.filter(({ mimeType }) => kinds.images.test(mimeType))
  const videos = files.filter(({ mimeType }) => kinds.videos.test(mimeType))
  const documents = files.filter((file) => !images.includes(file) && !videos.includes(file))
  // A missing or unreadable limit gives no records, while the totals still count everything: five
  // images with a limit of 3 give three records and `totalImages` 5.
  const records = (list: StoredFile[], limit: unknown) =>
    list.slice(0, Number(limit) || 0).map((file) => ({ documentMetadata: metadataOf(tenant, me, file) }))
  return call.json({
    images: records(images, limits.fetchLimitImages),
    videos: records(videos, limits.fetchLimitVideos),
    documents: records(documents, limits.fetchLimitDocuments),
    totalImages: images.length,
    totalVideos: videos.length,
    totalDocs: documents.length,
  })
}
documentService.put('/channel/:channelId/article/gallery/priority/metadata', answerPriorities)
documentService.put('/channel/:channelId/article/gallery/priority/metadata/public', answerPriorities)

/* Changes */

/** A document of a group, for those who may change it: its uploader and the group's owners. */
function ownDocumentOfCall(call: Call) {
  const { tenant, me, group } = groupOfCall(call)
  const file = findFile(tenant, group.id, call.req.param('galleryId') ?? '')
  if (!file || file.picture) refuse(404, 'no such document')
  if (file.uploadBy !== me.id && !isOwner(tenant, group, me)) refuse(400, 'not your own document')
  // Needs the file as it is after the change, since `reminderOf` judges who is still waited for by
  // the file it gets; the former state would keep a switched-off document waiting.
  const answer = (changed: StoredFile) => {
    withdrawReminders(tenant, changed)
    return call.json({ documentMetadata: metadataOf(tenant, me, changed) })
  }
  return { tenant, me, group, file, answer }
}

documentService.put('/group/:groupId/gallery/:galleryId', async (call) => {
  // The body is awaited before the rights are checked, so nothing else can run between that check
  // and the change.
  const body = await bodyOf(call)
  const { name, meta } = body
  const { tenant, file, answer } = ownDocumentOfCall(call)
  if (!nameFrom(name) || !isRecord(meta)) refuse(400, 'a name and details are expected')
  // Details that the body doesn't cover, such as `voice`, survive. The named ones are replaced as
  // a whole: leaving out `important` turns it off, leaving out `active` turns it on, and an empty
  // comment removes the former one.
  const details = {
    ...file.details,
    important: meta.important === true,
    active: meta.active !== false,
    comment: textOf(meta.comment) || undefined,
    dueDate: momentFrom(meta.dueDate),
    reminders: remindersIn(meta.reminders),
  }
  const next = nextVersionOf(file)
  edit(next, body, () => Object.assign(next, { filename: textOf(name), details }))
  return answer(changeFile(tenant, next))
})

documentService.put('/group/:groupId/gallery/:galleryId/active', async (call) => {
  const { enabled } = await bodyOf(call)
  const { tenant, file, answer } = ownDocumentOfCall(call)
  const next = nextVersionOf(file)
  // Anything but `true` switches the document off, a missing value too, unlike in the full edit
  // above. A new object leaves the former details untouched.
  next.details = { ...file.details, active: enabled === true }
  noteEdit(next)
  return answer(changeFile(tenant, next))
})

documentService.put('/group/:groupId/gallery/:galleryId/read', async (call) => {
  const { userId, read } = await bodyOf(call)
  const { tenant, me, group, file, answer } = ownDocumentOfCall(call)
  const reader = textOf(userId)
  if (!membersOf(tenant, group).has(reader)) refuse(400, 'not in this group')
  // An entry that exists is kept as it is, so marking somebody again doesn't turn their own
  // opening into one made by another.
  const former = file.reads!.find((entry) => entry.userId === reader)
  const reads = file.reads!.filter((entry) => entry !== former)
  // When A marks B, the entry is B with `byUserId` A; once B opens the file, `answerFile` replaces
  // it with B's own. Anything but `true` leaves the entry out.
  if (read === true) reads.push(former ?? { userId: reader, ...(reader !== me.id && { byUserId: me.id }) })
  // Readers are changed on the current file, without a next version or a noted edit.
  return answer(changeFile(tenant, file, { reads }))
})

documentService.put('/group/:groupId/gallery/:galleryId/user/:userId', async (call) => {
  signedInAs(call, call.req.param('userId'))
  const { markedAsTrash } = await bodyOf(call)
  const { tenant, group, file } = ownDocumentOfCall(call)
  if (markedAsTrash !== true) refuse(400, 'documents can only be deleted here')
  trashFile(tenant, group.id, file.galleryId)
  withdrawBadge(tenant, 'group', group.id, file.galleryId)
  return call.body(null, 204)
})

/* Uploads */

/**
 * `check` finds the place and refuses callers without the right; it runs again when the bytes are there. `onStored` hears of
 * the file before the answer leaves.
 */
export async function takeUpload(
  call: Call,
  limit: number,
  check: () => Pick<StoredFile, 'groupId' | 'owner' | 'isDraft' | 'unsent'>,
  onStored?: (file: StoredFile) => void,
) {
  // Refuses before the upload is read. As `check` runs twice, it mustn't count or store anything;
  // that belongs in `onStored`.
  check()
  const { bytes, cmId, ...upload } = await readUpload(call)
  // A file of exactly the limit passes: 50 allows 52,428,800 bytes.
  if (bytes.length > limit * MB) refuse(413, 'file too large')
  // Rights or the place itself may have gone while the bytes were arriving, so this second result
  // is the one stored.
  const place = check()
  const [tenant, me] = [call.get('tenant'), call.get('me')]
  const format = imageFormatOf(bytes)
  // The order matters: the checked place overrides fields of the upload, and the id and uploader
  // come last so that neither can override them. Width and height come from the bytes and are left
  // out for what isn't a recognised image.
  const sent = {
    ...upload,
    ...place,
    ...(format && { width: format.width, height: format.height }),
    galleryId: secretId('d'),
    uploadBy: me?.id ?? 'unknown',
  }
  const file = addOnce(tenant, me, cmId, sent, onStored)
  return call.json({ documentMetadata: metadataOf(tenant, me, file) })
}

/**
 * A limit of 0 is kept, not replaced by the default, and then refuses any file with content.
 */
export const tenantLimit = ({ properties }: Tenant) => properties.maxDocumentUploadSizeInMb ?? CHAT_LIMIT

/** A document for the chat; a message names it afterwards. */
documentService.post('/group/:groupId/message/gallery/user/:userId/multipart', (call) => {
  signedInAs(call, call.req.param('userId'))
  // While `unsent` is set, `mayRead` shows the file to its uploader alone and lists leave it out.
  return takeUpload(call, CHAT_LIMIT, () => ({ groupId: chatOfCall(call).group.id, unsent: true }))
})

documentService.post('/group/:groupId/event/user/:userId/multipart', (call) => {
  signedInAs(call, call.req.param('userId'))
  return takeUpload(call, tenantLimit(call.get('tenant')), () => {
    const { tenant, me, group } = groupOfCall(call)
    if (!mayMakeEvents(tenant, group, me)) refuse(400, 'you may not make events here')
    // The missing `secondLevelKey` marks an event that isn't saved yet: until there is one, the
    // file stays out of lists and only its uploader can read it, as long as that person may make
    // events.
    return { groupId: group.id, owner: { type: 'event', firstLevelKey: group.id }, isDraft: true }
  })
})

/** A place of the kind to which the caller may add documents. */
function openPlace(call: Call, kind: PlaceKind, id: Id) {
  const [tenant, me] = [call.get('tenant'), call.get('me')]
  const place = findPlace(tenant, kind, id) ?? refuse(404, 'no such place')
  // Visitors' addresses depend on `publicUploads` alone, signed in or not. Elsewhere a place
  // without `mayAdd` takes no documents.
  const isOpen = call.req.path.endsWith('/public') ? place.publicUploads : me && place.mayAdd?.(me)
  return isOpen ? place : refuse(400, 'you may not add documents here')
}

const uploadToChannel = (call: Call) => {
  const { channelId, userId } = call.req.param() as { channelId: Id; userId: Id }
  signedInAs(call, userId)
  return takeUpload(call, tenantLimit(call.get('tenant')), () => {
    openPlace(call, 'channel', channelId)
    // Files for comments get the type `article` too, which `kindOf` maps to the channel. Without a
    // group, the channel decides who may read them.
    return { owner: { type: 'article', firstLevelKey: channelId } }
  })
}
documentService.post('/channel/:channelId/article/user/:userId/multipart', uploadToChannel)
documentService.post('/channel/:channelId/article/comment/user/:userId/multipart', uploadToChannel)

const uploadToForm = (call: Call) => {
  const { templateId, formId, itemId } = call.req.param() as { templateId: Id; formId?: Id; itemId?: Id }
  // The shorter addresses leave the lower keys undefined, so the file then belongs to the template
  // or form as a whole.
  const keys = { firstLevelKey: templateId, secondLevelKey: formId, thirdLevelKey: itemId }
  const isVisitors = call.req.path.endsWith('/public')
  const check = (): Pick<StoredFile, 'owner' | 'unsent'> => {
    // The place gives the type to store; `campaign`, `survey` and `form` all lead back to a
    // template in `kindOf`.
    const { formType = 'form' } = openPlace(call, 'template', templateId)
    if (isVisitors) checkRoom(call)
    return { owner: { type: formType, ...keys }, unsent: isVisitors || undefined }
  }
  // Room is only looked at in `check` and taken here, once the file has an id and a size; taking
  // it earlier would charge for refused uploads.
  return takeUpload(call, tenantLimit(call.get('tenant')), check, (file) => {
    if (isVisitors) takeRoom(call, file.galleryId, sizeOf(file))
  })
}
for (const below of ['user/:userId', 'form/:formId', 'form/:formId/item/:itemId'])
  for (const suffix of ['', '/public'])
    documentService.post(`/template/:templateId/${below}/multipart${suffix}`, uploadToForm)

/* Files */

function answerFile(call: Call) {
  const { tenant, me, file } = fileOfCall(call)
  // The record of an infected file can still be read, with its `virusFound`; just the content is
  // held back.
  if (file.virusFound) refuse(404, 'the file was infected')
  const hasSize = call.req.query('size') !== undefined
  // Asking for a `size` doesn't count as opening, nor do visitors leave a trace. A mark set by
  // somebody else is replaced by the reader's own, and later openings change nothing.
  if (me && !hasSize && !file.reads!.some(({ userId, byUserId }) => userId === me.id && !byUserId)) {
    changeFile(tenant, file, { reads: [...file.reads!.filter(({ userId }) => userId !== me.id), { userId: me.id }] })
    call.set('alsoChanges', 'who has read it')
  }
  // `/stream` wins over `size` in what is delivered, though a call with both still doesn't count
  // as opening.
  return answerWithFile(call, file, hasSize && !call.req.path.includes('/stream'))
}

/**
 * These have to be registered after `/group/:groupId/gallery/metadata`: Hono takes matches in
 * order of registration, and `:galleryId` would match `metadata` too.
 */
const fileAddresses = [
  '/group/:id/gallery/:galleryId',
  '/group/:id/gallery/:galleryId/event',
  '/channel/:id/article/gallery/:galleryId',
  '/channel/:id/article/comment/gallery/:galleryId',
  '/template/:id/gallery/:galleryId',
  '/template/:id/form/:formId/gallery/:galleryId',
  '/template/:id/form/:formId/item/:itemId/gallery/:galleryId',
  '/dispatch/document/:galleryId',
]
// `/stream/public` satisfies both tests of the path, the one for its ending and the one for
// `/stream` within it.
for (const address of fileAddresses)
  for (const suffix of ['', '/stream', '/public', '/stream/public']) documentService.get(address + suffix, answerFile)
