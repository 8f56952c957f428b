import { computed, ref, shallowRef } from 'vue'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { newestOnly } from '@/shell/newestOnly'
import type { Id } from '@/shell/records'
import type { FormTemplateWrapper, FormWrapper, MultipleIdValueWrapper } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'
import { unsentForms } from '../data/unsentForms'

/** A form, or a sending to many. */
export interface ListedForm {
  id: Id
  /** The id of the user's own form. */
  formId?: Id
  formWrapper?: FormWrapper
  multipleIdValueWrapper?: MultipleIdValueWrapper
}

/** In milliseconds: whoever looks at what waits has seen it then. */
const SEEN_AFTER = 1000

/**
 * Resolves when the badges are there. After the start they can come after the lists: the rows have to show them before
 * they are taken away.
 */
const badges = () => BadgeCacheService.getLoadingBadgePromise().catch(() => undefined)

const listed = (formWrapper: FormWrapper): ListedForm => {
  const { id } = formWrapper.form
  return { id, formId: id, formWrapper }
}

async function loadList({ formTemplate }: FormTemplateWrapper): Promise<ListedForm[]> {
  if (formTemplate.config.multiple)
    return (await FormCacheService.loadFormTemplateMultipleIds(formTemplate.id)).map((multipleIdValueWrapper) => {
      const { refId, formId } = multipleIdValueWrapper.multipleIdValue
      return { id: refId.id, formId, multipleIdValueWrapper }
    })
  const forms = await FormCacheService.loadAllForms(formTemplate)
  return forms.filter(({ form }) => form.flowState !== 'INIT').map(listed)
}

/** What waits for the user in a template, and what was sent or is done. */
export function useTemplateLists(templateId: Id, isInSight: () => boolean) {
  const loaded = shallowRef<ListedForm[]>()
  const state = ref<'loading' | 'loaded' | 'error'>('loading')

  const waiting = computed(() =>
    FormCacheService.getFormAssignments()
      .filter(({ form }) => form.templateId === templateId)
      .map(listed),
  )
  /** The user's own forms that the server doesn't have yet. */
  const unsent = computed(() => {
    const ids = new Set(waiting.value.map(({ id }) => id))
    const own = unsentForms.all().filter(({ cmId, form }) => form.templateId === templateId && !ids.has(cmId))
    return own.map(({ form }) => FormCacheService.wrapForm(form))
  })
  /**
   * The forms that don't wait for the user: those that do stand in their own list only. Who oversees a sending finds its figures
   * here, though it waits for their own answer, too.
   */
  const others = computed(() => {
    const ids = new Set(waiting.value.map(({ id }) => id))
    const hasFigures = (sending?: MultipleIdValueWrapper) => sending?.statistic && !sending.multipleIdValue.preview
    return (loaded.value ?? []).filter(
      ({ formId, multipleIdValueWrapper }) => !formId || !ids.has(formId) || hasFigures(multipleIdValueWrapper),
    )
  })

  /** The sendings, also one whose sender is still to answer it: its answers are there to be exported. */
  const sendings = computed(() => (loaded.value ?? []).flatMap((listedForm) => listedForm.multipleIdValueWrapper ?? []))

  function seeOthers(wrapper: FormTemplateWrapper, force?: boolean) {
    if (!isInSight()) return
    BadgeCacheService.resetBadgeFormConfirm(wrapper, force)
    BadgeCacheService.resetBadgeFormCancel(wrapper, force)
  }
  const seeWaiting = (wrapper: FormTemplateWrapper, force?: boolean) =>
    void setTimeout(() => isInSight() && BadgeCacheService.resetBadgeFormAssignment(wrapper, force), SEEN_AFTER)

  /** With the forms that wait for the user, which would stand among what is done, and open as that. */
  async function loadAll(wrapper: FormTemplateWrapper, isFirst = false) {
    const waits = isFirst ? FormCacheService.refreshFormAssignments() : FormCacheService.refreshFormAssignmentsAnew()
    const [list] = await Promise.all([loadList(wrapper), waits])
    return list
  }
  const ask = newestOnly(loadAll)
  /** `isFirst` since the user has come to the page: then the server is told what they have seen. */
  async function load(wrapper: FormTemplateWrapper, isFirst = false) {
    state.value = 'loading'
    const list = await ask(wrapper, isFirst).catch(() => void (state.value = 'error')) // logged there
    if (list) {
      loaded.value = list
      state.value = 'loaded'
    }
    await badges()
    if (list) seeOthers(wrapper, isFirst)
    if (isFirst) seeWaiting(wrapper, true)
  }
  /** Refreshes the lists of a page that stays open. When a whole load has ended meanwhile, that one knows better. */
  async function refresh(wrapper: FormTemplateWrapper) {
    const before = loaded.value
    const list = await loadAll(wrapper).catch(() => undefined) // logged there
    if (list && state.value === 'loaded' && loaded.value === before) loaded.value = list
  }

  const isWaitingUnknown = (name: string) => FormCacheService.getFormAssignmentsLoadingState().endsWith(name)
  return {
    unsent,
    waiting,
    others,
    sendings,
    /** Without any content yet. */
    isLoading: computed(() => state.value !== 'error' && (!loaded.value || isWaitingUnknown('_loading'))),
    hasFailed: computed(() => state.value === 'error' || isWaitingUnknown('_error')),
    load,
    refresh,
    /** The user sees the page again, which has followed meanwhile. A load that runs does it at its end. */
    seeAll(wrapper: FormTemplateWrapper) {
      if (state.value !== 'loaded') return
      seeOthers(wrapper)
      seeWaiting(wrapper)
    },
  }
}
