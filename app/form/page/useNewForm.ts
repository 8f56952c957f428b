import { ref, shallowRef } from 'vue'
import { appEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { inTime } from '@/shell/outbox/inTime'
import type { Id } from '@/shell/records'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { hasAnswer } from '../data/answers'
import type { FormInstance } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'
import { isWaiting, isWrittenHere } from '../data/unsentForms'
import { openFormDraft, type FormDraft } from '../fill/formDraft'
import { draftOfNewVersion, renewDraft } from '../fill/newVersion'
import { isComposed } from '../fill/questionRules'
import type { SentForm } from '../fill/formSending'
import { tellKept, tellStep } from '../fill/tellStep'
import { contentOf, restoreContent } from '../fill/writtenContent'

const askForNewVersion = (form: FormInstance) =>
  ZvPopupService.confirm(
    t('form-view-questions.popup.title.get_new_template_version'),
    t(`form-view-questions.popup.body.get_new_template_version${isComposed(form) ? '' : '.answers'}`),
    t('common.button.yes_update'),
  )

/** Whoever has only looked at a form loses nothing with it. The text of a campaign or survey is its sender's. */
const isWrittenIn = (form: FormInstance) => isComposed(form) || form.items.some(hasAnswer) || isWrittenHere(form)

/** The form that the user writes on a template's page. It lies on the server until it is sent, so that they can go on later. */
export function useNewForm(templateId: Id, onGone: () => void) {
  const draft = shallowRef<FormDraft>()
  const isOpen = ref(false)
  /** The form is being loaded or created. */
  const isPreparing = ref(false)
  /** The next form, with the answers of a preview; the server may not have it yet. */
  let next: FormInstance | undefined
  /** Puts the next form on the server. Nobody sees it, so whoever presses the button meanwhile waits for it. */
  let creation: Promise<unknown> | undefined

  const emptyForm = () => FormCacheService.generateFormWrapperInstance(templateId)!.form

  async function create(empty = emptyForm()) {
    const created = await FormCacheService.createForm(next ?? empty)
    next = undefined
    return created
  }

  const openNew = async (form: FormInstance) => openFormDraft((await create(form)).form)
  /** Without an answer there are two: the next visit finds the fuller one. */
  const drop = (formId: Id) => FormCacheService.deleteForm(formId).catch(() => undefined)

  async function findOrCreate() {
    // What was written last may still be on its way.
    await Promise.all([draft.value && inTime(draft.value.flush()), creation])
    // The template can have been changed since it was loaded: a campaign would begin with its old text.
    const news = FormCacheService.refreshFormTemplates().catch(() => undefined) // reported there
    const soon = inTime(news)
    const found = next ? undefined : await FormCacheService.loadMyInitForm(templateId)
    await (found ? soon : news)
    // A form was sent from another device meanwhile, and no second one would be taken: the page says so now.
    if (FormCacheService.getCachedFormTemplateWrapper(templateId)?.formTemplate.disabledForUser) return undefined
    const empty = FormCacheService.generateFormWrapperInstance(templateId)?.form
    if (!empty) return undefined // the page of a closed template says so and leads home
    if (!found) return openNew(empty)
    const { form } = found
    const former = openFormDraft(form)
    if (form.templateVersion >= empty.templateVersion || isWaiting(form.id)) return former
    if (isWrittenIn(form) && !(await askForNewVersion(form))) return former
    // A campaign or survey begins with the text that its template has by now.
    const renewed = await (isComposed(form) ? openNew(empty) : renewDraft(former, empty, openNew))
    if (!renewed) return former
    former.finish()
    await drop(form.id)
    return renewed
  }

  /** Runs one preparation at a time. Failures have been told by whoever asked the server. */
  async function prepare(work: () => Promise<unknown>) {
    if (isPreparing.value) return
    isPreparing.value = true
    await work().catch(() => undefined)
    isPreparing.value = false
  }

  /** Opens the draft of the last visit, or a new one. */
  const open = () =>
    prepare(async () => {
      const found = await findOrCreate()
      if (!found) return
      draft.value = found
      isOpen.value = true
    })

  /** Whether the form still asks what its template does. Else its writer goes on in the new version. */
  async function isCurrent() {
    const { form } = draft.value!
    const renewed = await draftOfNewVersion(draft.value!, openNew)
    if (!renewed) return true
    void drop(form.id)
    draft.value = renewed
    return false
  }

  /** The lists don't show what isn't sent: its writer would take it for lost. */
  function close() {
    isOpen.value = false
    tellKept(draft.value!)
  }

  function sent({ flowState, isPreviewForm }: SentForm) {
    const { form } = draft.value!
    isOpen.value = false
    tellStep(flowState, form)
    if (!isPreviewForm) return
    next = emptyForm()
    restoreContent(next, contentOf(form))
    creation = create().catch(() => undefined) // has been told
  }

  appEvents.use('form_probably_already_sent', async ({ formId }) => {
    if (formId !== draft.value?.form.id) return
    if ((await draft.value.catchUp()) !== 'words') {
      isOpen.value = false
      NotificationFactory.successWithLongShowTime(t('form-view-answers.popup.title.already_sent'))
    }
    onGone()
  })

  return { draft, isOpen, isPreparing, open, close, isCurrent, sent }
}
