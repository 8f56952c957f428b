/*
 * Runs the editing of one profile field, new or existing, on a working copy that the view changes
 * directly. Watchers keep the copy consistent when its type or the second factor changes. Saving
 * goes from the checks through a question, which names what people lose, to a create or a merged
 * update; deleting asks its own question first. Both run inside finish of the working copy and
 * give it the fields that the request returned, or undefined when nothing was changed.
 */
import { computed, reactive, shallowRef, watch } from 'vue'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t, type KeyUnder } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { AppSystemService } from '@/tenant/AppSystemService'
import type { UserProfileCustomField } from '@/tenant/TenantProperties'
import { useForm } from '@/ui/blocks/form'
import { isNameMissing } from '@/ui/modal/missingName'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportAdminFailure } from '@/ui/modal/reportAdminFailure'
import { saveMerged } from '@/ui/modal/saveMerged'
import { withSpinner } from '@/ui/modal/withSpinner'
import { useWorkingCopy } from '@/ui/modal/useWorkingCopy'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { newestRecord } from '@/tenant/tenantChanges'
import { withLosses } from './fieldLosses'
import * as fieldOptions from './fieldOptions'

const text = (key: KeyUnder<'add-or-edit-custom-field'>, values?: Record<string, string>) =>
  t(`add-or-edit-custom-field.${key}`, values)

/**
 * Made anew for each editor, so that no two share its objects and the name starts in the language
 * of that moment.
 */
const newField = (): Omit<UserProfileCustomField, 'customFieldId' | 'position'> => ({
  names: { [ZvLanguageService.getLanguage()]: '' },
  type: 'text',
  enabled: true,
  mandatory: false,
  unique: false,
  refId: false,
  multiFactorAuth: false,
  readProtection: [],
  writeProtection: [],
})

/** These flags are for text fields only. */
const noTextFlags = { unique: false, refId: false, multiFactorAuth: false }

/** An option that got lost would be lost in all profiles. */
const update = (before: UserProfileCustomField, edited: UserProfileCustomField) =>
  saveMerged({
    before,
    edited,
    async load() {
      const { tenantConfigProfileFieldResponseList: fields } = await newestRecord()
      // The id alone isn't enough: a field created later can have the slot of a deleted one, and
      // its options must not be mixed with these.
      const newest = fields?.find(
        ({ customFieldId, createdAt }) => customFieldId === before.customFieldId && createdAt === before.createdAt,
      )
      // Sorted like the options of the copy, so that the merge compares lists in the same order. A
      // field that is gone stays undefined.
      return newest && { ...newest, multiSelectAttributes: fieldOptions.byPosition(newest.multiSelectAttributes) }
    },
    send(merged) {
      // Merging can bring together options with equal positions. Their order in the list decides:
      // 1, 2, 2 becomes 1, 2, 3.
      fieldOptions.number(merged.multiSelectAttributes ?? [])
      return AppSystemService.updateUserProfileCustomField(merged)
    },
  })

/**
 * Names the kept draft, so that a field created later in the same slot doesn't get the words
 * written for the old one. Without createdAt, field 1 gives “1/”; all new fields share “new”.
 */
const keptIdOf = (field?: UserProfileCustomField) => (field ? [field.customFieldId, field.createdAt].join('/') : 'new')

const optionIds = ({ multiSelectAttributes = [] }: UserProfileCustomField) =>
  multiSelectAttributes.map(({ multiSelectAttributeId }) => multiSelectAttributeId)

export function useEditFieldController(
  customField: UserProfileCustomField | undefined,
  closeModal: CloseModal<UserProfileCustomField[]>,
) {
  // Later parts of the record win over the defaults. The options come last and are a list even for
  // a field without any, sorted into a new array, so that adding to it leaves the list of
  // customField alone.
  const { copy, cancel, finish } = useWorkingCopy({
    name: 'AddOrEditUserProfileCustomFieldController',
    record: {
      ...newField(),
      ...customField,
      multiSelectAttributes: fieldOptions.byPosition(customField?.multiSelectAttributes),
    } as UserProfileCustomField & Required<Pick<UserProfileCustomField, 'multiSelectAttributes'>>,
    isNew: !customField,
    closeModal,
    keep: { name: `profileField/${keptIdOf(customField)}`, named: 'names' },
  })
  const form = useForm()
  // A new field has no id yet, so nothing is left out for it.
  const others = computed(() =>
    AppSystemService.getUserProfileCustomFields().filter(({ customFieldId }) => customFieldId !== copy.customFieldId),
  )
  /** Whether another field has the flag already: one field at most can have it. */
  const isTaken = (flag: 'refId' | 'multiFactorAuth') => copy[flag] && others.value.some((field) => field[flag])
  // Set by the first attempt to save, even one that the checks stop.
  const hasTried = shallowRef(false)
  const lacksOptions = computed(() => copy.type === 'multi-select' && !copy.multiSelectAttributes.length)

  watch(
    () => copy.type,
    (type) => {
      // Switching back to multi-select doesn't bring the options back; for an existing field, save
      // then counts them all as deleted.
      copy.multiSelectAttributes = []
      // Where this turns off the second factor, the watcher below puts mandatory back as well.
      if (type !== 'text') Object.assign(copy, noTextFlags)
      if (type === 'multi-select') delete copy.outboundAuthenticationMapping
    },
  )
  /** Whether the field was mandatory before the second factor made it so. */
  let { mandatory } = copy
  watch(
    () => copy.multiFactorAuth,
    (isOn) => {
      // Has to come before the next line, which would otherwise be what is remembered. A field
      // that was optional is mandatory while the factor is on and optional again after; one that
      // was mandatory stays so.
      if (isOn) mandatory = copy.mandatory
      copy.mandatory = isOn || (copy.mandatory && mandatory)
    },
  )

  // Catches nothing itself: save explains its failures with explainFailure, while those of remove
  // go on to finish.
  async function change(request: () => Promise<UserProfileCustomField[] | undefined>) {
    const fields = await withSpinner(request, t('common.notification.save_progress'))
    if (fields) NotificationFactory.success()
    return fields
  }

  /** Tells why a field couldn't be saved. Of all conflicts people can solve only that of values that aren't unique. */
  async function explainFailure(error: unknown) {
    // The special message is only for a save that newly makes the field unique and meets a
    // conflict; a field that was unique before gets the general report.
    if (!copy.unique || customField?.unique || !ServerErrorService.conflict(error))
      return void (await reportAdminFailure(error, 'AddOrEditUserProfileCustomFieldController: Error saving'))
    const name = 'cannot_be_made_unique'
    void NotificationFactory.error(text(`notification.body.${name}`), text(`notification.title.${name}`))
    return undefined
  }

  async function save() {
    hasTried.value = true
    if (isTaken('refId') || isTaken('multiFactorAuth') || !(await form.submit())) return
    await finish(async (field, before) => {
      if (isNameMissing(field.names) || lacksOptions.value) return undefined
      // New options don't matter here: with a and b before, and b and a new one now, only a is
      // deleted.
      const deleted = optionIds(before).filter((id) => !optionIds(field).includes(id))
      const isSwitchedOff = before.enabled && !field.enabled
      const question = text('popup.body.save_changes')
      const isSure = await ZvPopupService.confirm(
        text('popup.title.save_changes'),
        deleted.length || isSwitchedOff ? await withLosses(question, before, deleted) : question,
        t('common.button.yes_save_changes'),
      )
      if (!isSure) return undefined
      const save = () => (customField ? update(before, field) : AppSystemService.createUserProfileCustomField(field))
      return change(save).catch(explainFailure)
    })
  }

  // For existing fields only. No option ids are passed to withLosses, which then takes the whole
  // field as lost.
  const remove = () =>
    finish(async () => {
      const isWanted = await ZvPopupService.confirmDeletion(
        text('popup.title.delete_user_custom_profile_field'),
        await withLosses(text('popup.body.delete_user_custom_profile_field'), customField!),
      )
      return isWanted ? change(() => AppSystemService.deleteUserProfileCustomField(customField!)) : undefined
    })

  /** The language whose texts are edited. */
  const language = shallowRef('')

  // Being reactive, this unwraps the refs: hasTried and language are read without value, but would
  // no longer follow changes once destructured.
  return reactive({ copy, others, isTaken, hasTried, lacksOptions, language, save, remove, cancel })
}
