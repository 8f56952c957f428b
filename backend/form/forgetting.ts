import { kindOf } from '../document/documents'
import { allFiles, dropFile } from '../document/files'
import { onForgotten, type Gone } from '../frame/forgotten'
import type { Tenant } from '../frame/tenant'
import { registrationOf } from '../user/registrations'
import { isHeld } from './files'
import { allForms, formsOf, isAnonymous, isFinished, type StoredForm } from './forms'
import { recipientOf } from './sendings'

/** Nobody else has seen it: a draft or preview, or what came with a campaign or survey and wasn't answered. */
function isOwn(gone: Gone, form: StoredForm) {
  if (form.flowState === 'INIT' || form.preview) return gone.has(form.startedBy ?? '')
  return form.sendingId !== undefined && !isFinished(form) && gone.has(recipientOf(form))
}

/**
 * Takes away what only the person has seen. Of an anonymous survey an empty form stays, unless the person had never registered: were
 * it missing among the others, its sender would know who hasn't answered.
 */
function dropOwn(tenant: Tenant, form: StoredForm) {
  const { forms, sendings, holders } = formsOf(tenant)
  const original = sendings.get(form.sendingId ?? '')?.original
  const isEmptyForAll = original && !original.preview && isAnonymous(original, 'L1')
  if (!isEmptyForAll || registrationOf(tenant, recipientOf(form))?.completed === false) return forms.delete(form.id)
  for (const formIds of holders.values()) formIds.delete(form.id)
  return forms.set(form.id, { ...form, items: original.items })
}

/** What somebody has written in forms, and uploaded for them, goes with that person unless it was sent. */
export const forgetUnsentForms = (tenant: Tenant) =>
  onForgotten(tenant, (gone) => {
    const { sendings } = formsOf(tenant)
    for (const form of allForms(tenant)) if (isOwn(gone, form)) dropOwn(tenant, form)
    for (const [id, { original }] of sendings) if (original.preview && isOwn(gone, original)) sendings.delete(id)
    for (const { galleryId, uploadBy, owner } of allFiles(tenant))
      if (gone.has(uploadBy) && owner && kindOf(owner) === 'template' && !isHeld(tenant, galleryId))
        dropFile(tenant, galleryId)
  })
