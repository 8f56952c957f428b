import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { mayRead, type DocumentPlace } from '../document/documents'
import { changeFile, fileOf, type StoredFile } from '../document/files'
import { refuse } from '../frame/call'
import { isFormInUse } from '../frame/switches'
import type { Tenant } from '../frame/tenant'
import { freeRoom } from '../frame/unsent'
import {
  allForms,
  asShown,
  formsOf,
  isPublicTemplate,
  isWith,
  maySee,
  oversees,
  ownCopy,
  seesTemplate,
  type StoredForm,
  type StoredTemplate,
} from './forms'

type WithText = Pick<StoredTemplate, 'languagesDocumentEmbeddedGalleryIds'>
const picturesIn = ({ languagesDocumentEmbeddedGalleryIds: pictures }: WithText) => Object.values(pictures).flat()

/** The files in a form: those of its questions, and the pictures of its text. */
const filesIn = (form: StoredForm) => [
  ...form.items.flatMap(
    ({ type, values }) => (type.startsWith('UPLOAD') ? (values as Id[] | undefined) : undefined) ?? [],
  ),
  ...picturesIn(form),
]

/** The templates that show a picture: duplicates have those of the original. */
const templatesWith = (tenant: Tenant, galleryId: Id) =>
  [...formsOf(tenant).templates.values()].filter((template) => picturesIn(template).includes(galleryId))

/** Whether a form, a sending or a template shows a file. */
export function isHeld(tenant: Tenant, galleryId: Id) {
  const { forms, sendings, holders } = formsOf(tenant)
  const isInForm = [...(holders.get(galleryId) ?? [])].some((id) => forms.has(id) || sendings.has(id))
  return isInForm || templatesWith(tenant, galleryId).length > 0
}

/**
 * Remembers which files a form holds. Those that are new in it, and not in its template, must be its author's to give. A visitor's
 * file that isn't sent yet has an id that only its visitor knows: they can have gone on in a newer version of the form.
 */
export function holdFiles(tenant: Tenant, user: User | undefined, form: StoredForm) {
  const { holders, sendings } = formsOf(tenant)
  for (const galleryId of filesIn(form)) {
    const known = holders.get(galleryId)
    // What came with a campaign or survey is held by its sending, whatever has become of the template.
    if (known?.has(form.id) || known?.has(form.sendingId ?? '')) continue
    const file = fileOf(tenant, galleryId)
    const isOwn = user ? file && mayRead(tenant, user, file) : file?.unsent
    const isOfTemplate = templatesWith(tenant, galleryId).some((template) => template.id === form.templateId)
    // The draft after a preview has its pictures, also those that a duplicated template has lost since.
    const belongsHere =
      file?.owner?.firstLevelKey === form.templateId ||
      [...(known ?? [])].some((id) => sendings.get(id)?.original.templateId === form.templateId)
    if (!isOfTemplate && !(isOwn && belongsHere)) refuse(400, 'no such document')
    holders.set(galleryId, new Set(known).add(form.id))
  }
}

/** What a visitor has sent is there for those who get it. */
export function keepSent(tenant: Tenant, form: StoredForm) {
  for (const galleryId of filesIn(form)) {
    const file = fileOf(tenant, galleryId)
    if (file?.unsent) changeFile(tenant, file, { unsent: undefined })
    freeRoom(tenant, galleryId)
  }
  freeRoom(tenant, form.id)
}

/**
 * The form or sending in which the user finds a file, whichever one it was uploaded for. One that was taken out of it is no
 * part of it any more.
 */
function holderFor(tenant: Tenant, user: User, galleryId: Id) {
  const { forms, sendings, holders } = formsOf(tenant)
  return [...(holders.get(galleryId) ?? [])].find((id) => {
    const sending = sendings.get(id)
    const form = sending?.original ?? forms.get(id)
    if (!form || !filesIn(asShown(form)).includes(galleryId)) return false
    return sending ? oversees(tenant, user, sending) || ownCopy(tenant, user, sending) : maySee(tenant, user, form)
  })
}

/** Whether a file stands in something that the user is still to work on. */
function isInTask(tenant: Tenant, user: User, galleryId: Id) {
  const { forms, sendings, holders } = formsOf(tenant)
  return [...(holders.get(galleryId) ?? [])].some((id) => {
    const sending = sendings.get(id)
    const form = sending ? ownCopy(tenant, user, sending) : forms.get(id)
    return form !== undefined && isWith(tenant, user, form)
  })
}

/** A form, or what was sent to many. */
function formHeldAs(tenant: Tenant, holderId: Id) {
  const { forms, sendings } = formsOf(tenant)
  return forms.get(holderId) ?? sendings.get(holderId)?.original
}

function hidesPeople(tenant: Tenant, holderId: Id) {
  const form = formHeldAs(tenant, holderId)
  return form !== undefined && Object.values(form.anonymous).some(Boolean)
}

/** The documents of a template. Those of a deleted one can be in duplicates of it. */
export function placeOf(tenant: Tenant, id: Id): DocumentPlace | undefined {
  const { templates, holders } = formsOf(tenant)
  const template = templates.get(id)
  if (template && !isFormInUse(tenant, template)) return undefined
  const shownIn = (user: User, { galleryId }: StoredFile) =>
    templatesWith(tenant, galleryId).find((each) =>
      user.admin ? isFormInUse(tenant, each) : seesTemplate(tenant, user, each),
    )
  const isPartOfSomething = (user: User, file: StoredFile) =>
    (shownIn(user, file) ?? holderFor(tenant, user, file.galleryId)) !== undefined
  return {
    formType: template?.type === 'form' ? undefined : template?.type,
    mayRead(user, file) {
      if (isPartOfSomething(user, file)) return true
      if (file.uploadBy === user.id) return template !== undefined
      // A picture for the text of a template; what was uploaded for a form is its author's until the form is sent.
      return user.admin && !file.owner?.secondLevelKey
    },
    // What was sent with a template that was withdrawn is out of sight with it.
    isListed: (user, file) =>
      isPartOfSomething(user, file) &&
      (template?.published || shownIn(user, file) !== undefined || isInTask(tenant, user, file.galleryId)),
    partOf(file, user) {
      const shown = user && shownIn(user, file)
      const holder = user && !shown && holderFor(tenant, user, file.galleryId)
      // A campaign can be sent each year under another name.
      const named = holder ? formHeldAs(tenant, holder) : (template ?? shown)
      return { ...(holder && { secondLevelKey: holder }), firstLevelName: named?.title }
    },
    isAnonymous: (user, file) =>
      file.uploadBy !== user.id &&
      [...(holders.get(file.galleryId) ?? [])].some((holder) => hidesPeople(tenant, holder)),
    mayAdd(user) {
      if (!template || user.admin || seesTemplate(tenant, user, template)) return template !== undefined
      return allForms(tenant).some((form) => form.templateId === id && isWith(tenant, user, form))
    },
    isPublic: (file) => templatesWith(tenant, file.galleryId).some((each) => isPublicTemplate(tenant, each)),
    publicUploads: template !== undefined && isPublicTemplate(tenant, template),
  }
}
