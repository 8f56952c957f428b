import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { isPublic, mayRead, type DocumentPlace } from '../document/documents'
import { allFiles, type StoredFile } from '../document/files'
import { refuse } from '../frame/call'
import type { Tenant } from '../frame/tenant'
import { formsOf, maySee, oversees, ownCopy, seesTemplate, type StoredForm, type StoredTemplate } from './forms'

/** Files of questions, and pictures of the text. */
const filesIn = ({ items, languagesDocumentEmbeddedGalleryIds: embedded }: StoredForm) => [
  ...items.flatMap(({ type, values }) => (type.startsWith('UPLOAD') ? (values as Id[] | undefined) : undefined) ?? []),
  ...Object.values(embedded).flat(),
]

/** Remembers which files a form holds. Those that are new in it must be its author's to give. */
export function holdFiles(tenant: Tenant, user: User | undefined, form: StoredForm) {
  const { holders } = formsOf(tenant)
  for (const galleryId of filesIn(form)) {
    const known = holders.get(galleryId)
    if (known?.has(form.id)) continue
    const file = allFiles(tenant).find((entry) => entry.galleryId === galleryId)
    const isOwn = file && (user ? mayRead(tenant, user, file) : file.owner?.secondLevelKey === form.id)
    if (!(isOwn || (file && isPublic(tenant, file))) || file?.owner?.firstLevelKey !== form.templateId)
      refuse(400, 'no such document')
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
  const isOpen = () => {
    const template = templates.get(id)
    return Boolean(template?.published && template.config.activeInPublicArea)
  }
  /** Pictures of the template's own description. */
  const isDescription = ({ owner }: StoredFile) => !owner?.secondLevelKey
  return {
    name: title,
    formType: type === 'form' ? undefined : type,
    mayRead(user, file) {
      const template = templates.get(id)
      if (!template || file.uploadBy === user.id) return template !== undefined
      if (isDescription(file) && (user.admin || seesTemplate(tenant, user, template))) return true
      const held = holders.get(file.galleryId)
      return held ? [...held].some((holder) => isHeldFor(tenant, user, holder)) : user.admin
    },
    isAnonymous: (user, file) =>
      file.uploadBy !== user.id &&
      [...(holders.get(file.galleryId) ?? [])].some((holder) => hidesPeople(tenant, holder)),
    mayAdd: () => templates.has(id),
    isPublic: (file) => isOpen() && isDescription(file),
    get publicUploads() {
      return isOpen()
    },
  }
}
