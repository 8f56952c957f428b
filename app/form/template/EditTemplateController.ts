import { extend } from 'quasar'
import { computed, nextTick, reactive, ref, shallowRef } from 'vue'
import { removeLanguage } from '@/document/editor/languages/removeLanguage'
import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { singleFlight } from '@/shell/singleFlight'
import { succeeds } from '@/shell/succeeds'
import { isNameMissing } from '@/ui/modal/missingName'
import { mergeRecords } from '@/tenant/mergeChanges'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { openDialog } from '@/ui/modal/openDialog'
import { saveMerged } from '@/ui/modal/saveMerged'
import { withProgress, withSpinner } from '@/ui/modal/withSpinner'
import { useWorkingCopy } from '@/ui/modal/useWorkingCopy'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { PermissionService } from '@/user/roles/PermissionService'
import type { FormTemplate } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'
import type { EditTemplateParameters, EditTemplateResult } from '../dialogs'
import { duplicateTemplate, keptName, newTemplate, type EditedTemplate } from './editedTemplate'
import { offerSending } from './offerSending'
import { isUnfinished, keyOf, partsOf } from './questions'

/** Hands over the last words of the description, which its editor tells a moment later. */
type Flush = () => Promise<unknown>

/** What an administrator may not expect of saving the template. */
function warningOf({ published, type, flowType, recipients, items }: EditedTemplate, wasPublished: boolean) {
  if (!published) return 'add-or-edit-form-template.popup.body.unpublish-form-template'
  if (items.some(isUnfinished)) return 'add-or-edit-form-template.popup.body.publish-unfinished-question'
  if (type !== 'form') return wasPublished ? 'add-or-edit-form-template.popup.body.sent_ones_stay' : undefined
  if (flowType === 'LEVEL_ZERO' || recipients?.L1?.length) return undefined
  return 'add-or-edit-form-template.popup.body.publish-without-recipients'
}

/** A template that administrators write: it lies on the server from the beginning, as a draft. */
export function useEditTemplateController(
  { formTemplate, type = 'form' }: EditTemplateParameters,
  closeModal: CloseModal<EditTemplateResult>,
  flush: Flush,
) {
  /** How many languages have pictures on their way into the description. */
  const uploads = ref(0)
  const work = useWorkingCopy<EditedTemplate, EditTemplateResult>({
    name: 'AddOrEditFormTemplateController',
    record: formTemplate ?? newTemplate(type),
    closeModal,
    isAdding: () => uploads.value > 0,
    keep: { name: keptName, rarely: true },
  })
  const template = work.copy
  /** The template began here, as a new one or a duplicate. */
  const isNew = ref(!formTemplate)
  const isDuplicate = ref(false)
  const language = ref(Object.keys(template.title).toSorted()[0] ?? ZvLanguageService.getLanguage())
  template.title[language.value] ??= ''
  /** The question that is edited, by its key. */
  const openKey = shallowRef<string | number>()

  /** The editing goes on with what the server has made of it, and with the words of whoever didn't wait for that. */
  async function create(draft: EditedTemplate, before = extend<EditedTemplate>(true, {}, template)) {
    const created = await FormCacheService.createFormTemplate(draft).finally(flush)
    const stored = extend<EditedTemplate>(true, {}, { ...draft, ...created }) // it can leave out what is empty
    const written = mergeRecords(before, template, stored)
    work.saved(stored)
    Object.assign(template, written)
    if (work.isChanged()) return
    const [first] = template.items
    openKey.value = first && template.type !== 'campaign' ? keyOf(first) : undefined
    await nextTick()
  }

  const first = extend<EditedTemplate>(true, {}, template) // each try sends the same: the server can have it already
  /** Whether the server has the template. Where it has failed, whoever has written meanwhile tries again by saving. */
  const { join: start } = singleFlight(async () => {
    if (template.id || (await succeeds(withSpinner(() => create(first, first))))) return true
    if (!work.isChanged()) work.close()
    return false
  })

  async function duplicate() {
    await flush()
    const creation = withSpinner(() => create(duplicateTemplate(template)), t('common.notification.save_progress'))
    if (await succeeds(creation)) isNew.value = isDuplicate.value = true
  }

  async function openSettings() {
    await flush()
    const dialog = ZvModalService.showFormTemplateSettings({ formTemplate: template as FormTemplate })
    const name = 'AddOrEditFormTemplateController: Close form-template-settings modal with error'
    const edited = await openDialog(dialog, name)
    if (!edited) return
    const { description, languagesDocumentEmbeddedGalleryIds } = template // a picture can have arrived meanwhile
    Object.assign(template, edited, { description, languagesDocumentEmbeddedGalleryIds })
  }

  const askFirst = (edited: EditedTemplate) =>
    PermissionService.showReallySaveDialogWithRestrictionWarningFormCampaignSurvey(
      edited.selectRestriction,
      () => void openSettings(),
      edited.config,
      warningOf(edited, template.published),
    )

  /** True when it is saved. */
  const save = async (published: boolean) => {
    await flush()
    if (!template.id && !(await withSpinner(start))) return false
    let isSaved = false
    await work.finish(async (copy, before) => {
      if (isNameMissing(copy.title)) return undefined
      const saving = saveMerged<EditedTemplate, true>({
        before,
        edited: { ...copy, published },
        load: () => withSpinner(() => FormCacheService.loadNewestFormTemplate(copy)),
        confirm: (merged) => (published || copy.published || merged.published ? askFirst(merged) : undefined),
        send: (merged) =>
          withProgress('save', () => FormCacheService.updateFormTemplate(merged as FormTemplate).then(() => true)),
      })
      if (!(await saving.catch(() => false))) return undefined // the user has been told
      isSaved = true
      return 'form_template_updated_or_created'
    })
    return isSaved
  }

  async function publish() {
    if (await save(true)) void offerSending(template.id!)
  }

  const remove = () =>
    work.finish(async (copy) => {
      const isWanted = await ZvPopupService.confirmDeletion(
        t(`add-or-edit-form-template.popup.title.delete-${copy.type}-template`),
        t('add-or-edit-form-template.popup.body.delete-form-template'),
      )
      if (!isWanted || !(await succeeds(withSpinner(() => FormCacheService.deleteFormTemplate(copy as FormTemplate)))))
        return undefined
      NotificationFactory.success()
      return 'form_template_deleted'
    })

  return reactive({
    template,
    language,
    otherLanguage: computed(() => {
      const fallback = ZvLanguageService.getFallbackLanguage()
      return language.value === fallback ? ZvLanguageService.getLanguage() : fallback
    }),
    openKey,
    isUploading: computed(() => uploads.value > 0),
    countUpload: (isRunning: boolean) => void (uploads.value += isRunning ? 1 : -1),
    isNew,
    isDuplicate,
    /** Decided once: the duplicate can be deleted as well. */
    mayDelete: Boolean(formTemplate),
    start,
    isChanged: work.isChanged,
    duplicate,
    openSettings,
    save: () => save(template.published),
    publish,
    unpublish: () => save(false),
    remove,
    removeLanguage(removed: string) {
      for (const part of [template, ...template.items.flatMap(partsOf)]) removeLanguage(part, removed)
    },
    async cancel() {
      await flush()
      work.cancel()
    },
  })
}

export type TemplateEditor = ReturnType<typeof useEditTemplateController>
