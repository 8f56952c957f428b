import { reactive, shallowRef } from 'vue'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { rolesOf, type Restriction } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { isNameMissing } from '@/ui/modal/missingName'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { useWorkingCopy } from '@/ui/modal/useWorkingCopy'
import { PermissionService } from '@/user/roles/PermissionService'
import type { EntryType, RecordWithEntries } from './ContentRecord'
import { recordSaving, type RecordWrites, type Unsaved } from './recordSaving'

/** The keys of the editor's texts begin with one of these names. */
export type RecordKind = 'calendar' | 'map'
/** A key that names the kind at both ends, as in `add-or-edit-map.popup.title.delete_map`. */
export type KeyWithKind<Middle extends string, Kind extends RecordKind = RecordKind> = Kind extends RecordKind
  ? `add-or-edit-${Kind}.${Middle}${Kind}`
  : never

type Edited = Omit<RecordWithEntries<EntryType, object>, 'id'> & Unsaved

interface Options<T extends Edited> extends RecordWrites<T> {
  kind: RecordKind
  /** The record that is edited; absent for a new one. */
  record?: T
  /** What a new record has of its own kind. */
  initial: Omit<T, keyof Edited> & Partial<T>
  closeModal: CloseModal<true>
}

const nobody = (): Restriction => ({ userIds: [], userGroupIds: [] })

/** A new record in the organisation's colours; its creator is the only owner. */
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
export function useRecordEditor<T extends Edited>(options: Options<T>) {
  const { kind, record, initial, closeModal } = options
  const roles = { readerRestriction: nobody(), authorRestriction: nobody(), ownerRestriction: nobody() }
  const work = useWorkingCopy<T, true>({
    name: `Editor of a ${kind}`,
    record: record ? { ...roles, ...record } : ({ ...newRecord(), ...initial } as unknown as T),
    isNew: !record,
    closeModal,
    // The entries stay out: they are saved one by one.
    plain: ({ entries: _entries, favorite: _favorite, ...edited }) => edited as unknown as Partial<T>,
    keep: {
      name: `${kind}/${record?.id ?? 'new'}`,
      except: [
        'activeInInternalArea',
        'activeInPublicArea',
        'readerRestriction',
        'authorRestriction',
        'ownerRestriction',
      ],
      named: 'names',
    },
  })
  const copy = work.copy

  const { save, remove } = recordSaving({
    ...options,
    work,
    mayBeSaved: async (form) =>
      !isNameMissing(form.names) && PermissionService.showReallySaveDialogWithRestrictionWarning(rolesOf(form), form),
    deletion: [
      `add-or-edit-${kind}.popup.title.delete_${kind}` as KeyWithKind<'popup.title.delete_'>,
      `add-or-edit-${kind}.popup.body.delete_${kind}` as KeyWithKind<'popup.body.delete_'>,
    ],
  })

  /** The language whose texts are edited. */
  const language = shallowRef('')

  return reactive({
    kind,
    isNew: !record,
    record: copy,
    language,
    save,
    remove,
    cancel: work.cancel,
  })
}

/** What the editor holds, without what depends on the kind. */
export type RecordEditorState = ReturnType<typeof useRecordEditor<Edited>>
