import { t } from '@/shell/languages/texts'
import type { Id, Restriction } from '@/shell/records'
import { markupText } from '@/ui/modal/markupText'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { withSpinner } from '@/ui/modal/withSpinner'
import type { useWorkingCopy } from '@/ui/modal/useWorkingCopy'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { PermissionService, type Areas } from '@/user/roles/PermissionService'

/** The keys of the editor's texts begin with this name. */
type Kind = 'calendar' | 'map' | 'link'
/** A key that names the kind at both ends, as in `add-or-edit-map.popup.title.delete_map`. */
export type KeyWithKind<Middle extends string, K extends Kind = Kind> = K extends Kind
  ? `add-or-edit-${K}.${Middle}${K}`
  : never

export interface Unsaved {
  id?: Id
  /** The editor's number for a new record: sent again after a lost answer, it stays one. */
  cmId?: string
}

/** How a record reaches the server. These tell the user of a failure, and fail then. */
export interface RecordWrites<T> {
  create(record: T): Promise<unknown>
  update(record: T & { id: Id }, before: T & { id: Id }): Promise<unknown>
  remove(record: T & { id: Id }): Promise<unknown>
}

interface Options<T extends object> extends RecordWrites<T> {
  kind: Kind
  work: ReturnType<typeof useWorkingCopy<T, true>>
  /** Whether the record can be saved; it tells the user itself what is missing. */
  isReady(record: T): boolean
  /** All restrictions that say who sees the record. */
  restrictionsOf(record: T): Restriction[]
}

/** Saves and deletes what an editor holds, after the questions that belong to it, and closes the editor then. */
export function recordSaving<T extends Areas & Unsaved>(options: Options<T>) {
  const { kind, work } = options

  const save = () =>
    work.finish(async (form, before) => {
      if (!options.isReady(form)) return undefined
      const restrictions = options.restrictionsOf(form)
      if (!(await PermissionService.showReallySaveDialogWithRestrictionWarning(restrictions, form))) return undefined
      const { id } = form
      const write = () => (id ? options.update({ ...form, id }, { ...before, id }) : options.create(form))
      const saving = withSpinner<unknown>(write, t('common.notification.save_progress'))
      if (!(await saving.catch(() => undefined))) return undefined // the user has been told, or leaves it to another's text
      NotificationFactory.success(t('common.notification.save_success'))
      return true
    })

  const remove = () =>
    work.finish(async (form) => {
      const isWanted = await ZvPopupService.confirmDeletion(
        t(`add-or-edit-${kind}.popup.title.delete_${kind}` as KeyWithKind<'popup.title.delete_'>),
        markupText(`add-or-edit-${kind}.popup.body.delete_${kind}` as KeyWithKind<'popup.body.delete_'>),
      )
      const remove = () => options.remove({ ...form, id: form.id! }).then(() => true)
      if (!isWanted || !(await withSpinner(remove).catch(() => false))) return undefined
      NotificationFactory.success(t('common.notification.delete_success'))
      return true
    })

  return { save, remove }
}
