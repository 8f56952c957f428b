import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { mayRead, type DocumentPlace } from '../document/documents'
import { allFiles } from '../document/files'
import { refuse } from '../frame/call'
import type { Tenant } from '../frame/tenant'
import {
  formsOf,
  isPublicTemplate,
  maySee,
  oversees,
  ownCopy,
  seesTemplate,
  type StoredForm,
  type StoredTemplate,
} from './forms'

type WithText = Pick<StoredTemplate, 'languagesDocumentEmbeddedGalleryIds'>
const picturesIn = ({ languagesDocumentEmbeddedGalleryIds: pictures }: WithText) => Object.values(pictures).flat()

/** Files of questions, and pictures of the text. */
const filesIn = (form: StoredForm) => [
  ...form.items.flatMap(
    ({ type, values }) => (type.startsWith('UPLOAD') ? (values as Id[] | undefined) : undefined) ?? [],
  ),
  ...picturesIn(form),
]

/** Duplicates of a template show the pictures of the original. */
const templatesWith = (tenant: Tenant, galleryId: Id) =>
  [...formsOf(tenant).templates.values()].filter((template) => picturesIn(template).includes(galleryId))

/** Remembers which files a form holds. Those that are new in it, and not in its template, must be its author's to give. */
export function holdFiles(tenant: Tenant, user: User | undefined, form: StoredForm) {
  const { holders } = formsOf(tenant)
  for (const galleryId of filesIn(form)) {
    const known = holders.get(galleryId)
    if (known?.has(form.id)) continue
    const file = allFiles(tenant).find((entry) => entry.galleryId === galleryId)
    const isOwn = user ? file && mayRead(tenant, user, file) : file?.owner?.secondLevelKey === form.id
    const isOfTemplate = templatesWith(tenant, galleryId).some((template) => template.id === form.templateId)
    if (!isOfTemplate && (!isOwn || file?.owner?.firstLevelKey !== form.templateId)) refuse(400, 'no such document')
    holders.set(galleryId, new Set(known).add(form.id))
  }
}

/** A file is seen by those who see a form that holds it, whichever form it was uploaded for. */
function isHeldFor(tenant: Tenant, user: User, holderId: Id) {
  const { forms, sendings } = formsOf(tenant)
  const form = forms.get(holderId)
  const sending = sendings.get(holderId)
  if (sending) return oversees(tenant, user, sending) || Boolean(ownCopy(tenant, user, sending))
  return form !== undefined && maySee(tenant, user, form)
}

function hidesPeople(tenant: Tenant, holderId: Id) {
  const { forms, sendings } = formsOf(tenant)
  const form = forms.get(holderId) ?? sendings.get(holderId)?.original
  return form !== undefined && Object.values(form.anonymous).some(Boolean)
}

export function filePlaceOf(tenant: Tenant, { id, title, type }: StoredTemplate): DocumentPlace {
  const { templates, holders } = formsOf(tenant)
  return {
    name: title,
    formType: type === 'form' ? undefined : type,
    mayRead(user, file) {
      const shownIn = templatesWith(tenant, file.galleryId)
      if (shownIn.some((template) => user.admin || seesTemplate(tenant, user, template))) return true
      if (file.uploadBy === user.id) return templates.has(id)
      const held = holders.get(file.galleryId)
      return held ? [...held].some((holder) => isHeldFor(tenant, user, holder)) : user.admin
    },
    isAnonymous: (user, file) =>
      file.uploadBy !== user.id &&
      [...(holders.get(file.galleryId) ?? [])].some((holder) => hidesPeople(tenant, holder)),
    mayAdd: () => templates.has(id),
    isPublic: (file) => templatesWith(tenant, file.galleryId).some(isPublicTemplate),
    get publicUploads() {
      const template = templates.get(id)
      return template !== undefined && isPublicTemplate(template)
    },
  }
}
