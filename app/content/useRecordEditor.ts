import { reactive, shallowRef } from 'vue'
import { BASE_CONFIG } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { Id, Restriction } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { isNameMissing } from '@/ui/modal/missingName'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { markupText } from '@/ui/modal/markupText'
import { withSpinner } from '@/ui/modal/withSpinner'
import { useWorkingCopy } from '@/ui/modal/workingCopy'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { PermissionService } from '@/user/roles/PermissionService'
import type { EntryType, RecordWithEntries } from './ContentRecord'

/** It begins the keys of the editor's texts, and its results. */
export type RecordKind = 'calendar' | 'map'
export type RecordEditorResult = `${RecordKind}_updated_or_created` | `${RecordKind}_deleted`

type Edited = Omit<RecordWithEntries<EntryType, object>, 'id'> & { id?: Id }

interface Options<T extends Edited, Result> {
  kind: RecordKind
  /** Absent for a new one. */
  record?: T
  /** What a new one has of its own. */
  initial: Omit<T, keyof Edited> & Partial<T>
  closeModal: CloseModal<Result>
  /** More that must be right; it tells the user itself. */
  isReady?(record: T): boolean
  /* These tell the user of a failure, and fail then. */
  create(record: T): Promise<unknown>
  update(record: T & { id: Id }): Promise<unknown>
  remove(record: T & { id: Id }): Promise<unknown>
}

const nobody = (): Restriction => ({ userIds: [], userGroupIds: [] })

/** In the organisation's colours; its creator is the only owner. */
function newRecord(): Edited {
  const { primaryColor = '', secondaryColor = '' } = TenantConfigurationService.getTenantProperties()
  return {
    names: { [ZvLanguageService.getLanguage()]: '' },
    types: [primaryColor, secondaryColor].map((color, tempId) => ({ tempId, color, names: {} })),
    entries: [],
    activeInInternalArea: true,
    activeInPublicArea: false,
    favorite: false,
    readerRestriction: nobody(),
    authorRestriction: nobody(),
    ownerRestriction: { userIds: [UserService.getUserId()!], userGroupIds: [] },
  }
}

/** What the editors of calendars and maps have in common. `RecordEditor` shows it. */
export function useRecordEditor<T extends Edited, Result extends RecordEditorResult>(options: Options<T, Result>) {
  const { kind, record, initial, closeModal, isReady = () => true } = options
  const roles = { readerRestriction: nobody(), authorRestriction: nobody(), ownerRestriction: nobody() }
  const work = useWorkingCopy<T, Result>({
    name: `Editor of a ${kind}`,
    record: record ? { ...roles, ...record } : ({ ...newRecord(), ...initial } as unknown as T),
    closeModal,
    // Entries are saved one by one.
    plain: ({ entries: _entries, favorite: _favorite, ...edited }) => edited as unknown as Partial<T>,
    keep: { name: `${kind}/${record?.id ?? 'new'}`, fields: ['names', 'types'] },
  })
  const copy = work.copy

  const save = () =>
    work.finish(async (form) => {
      if (isNameMissing(form.names) || !isReady(form)) return undefined
      const { readerRestriction, authorRestriction, ownerRestriction } = form
      const restrictions = [readerRestriction, authorRestriction, ownerRestriction]
      if (!(await PermissionService.showReallySaveDialogWithRestrictionWarning(restrictions, form))) return undefined
      const write = () => (form.id ? options.update({ ...form, id: form.id }) : options.create(form))
      const isSaved = await withSpinner(write, t('common.notification.save_progress')).then(
        () => true,
        () => false,
      )
      if (!isSaved) return undefined
      NotificationFactory.success(t('common.notification.save_success'))
      return `${kind}_updated_or_created` as Result
    })

  const remove = () =>
    work.finish(async (form) => {
      const isWanted = await ZvPopupService.confirm(
        t(`add-or-edit-${kind}.popup.title.delete_${kind}`),
        markupText(`add-or-edit-${kind}.popup.body.delete_${kind}`),
        t('common.button.yes_delete'),
      )
      if (!isWanted) return undefined
      const isDeleted = await withSpinner(() => options.remove({ ...form, id: form.id! })).then(
        () => true,
        () => false,
      )
      if (!isDeleted) return undefined
      NotificationFactory.success(t('common.notification.delete_success'))
      return `${kind}_deleted` as Result
    })

  /** The language whose texts are edited. */
  const language = shallowRef('')
  function removeLanguage(removed: string) {
    delete copy.names[removed]
    for (const type of copy.types) delete type.names?.[removed]
  }

  return reactive({
    kind,
    isNew: !record,
    record: copy,
    language,
    removeLanguage,
    hasPublicArea: BASE_CONFIG.switches.enablePublicArea,
    save,
    remove,
    cancel: work.cancel,
  })
}

/** Without what depends on the kind. */
export type RecordEditorState = Omit<
  ReturnType<typeof useRecordEditor<Edited, RecordEditorResult>>,
  'remove' | 'save'
> & {
  save(): Promise<void>
  remove(): Promise<void>
}
