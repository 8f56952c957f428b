import { computed, ref, shallowRef } from 'vue'
import { useRefreshWhileShown } from '@/shell/update/refreshWhileShown'
import type { FormWrapper, MultipleIdValue } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'
import { newestFirst } from '../data/formWrappers'

/** The complete answers, the newest first. */
const complete = (forms: FormWrapper[]) =>
  forms
    .filter(({ form }) => form.flowState === 'CONFIRM')
    .toSorted((a, b) => newestFirst(a.formStartAt, b.formStartAt) || newestFirst(a.formDoneAt, b.formDoneAt))

/** The answers to a survey, one at a time. */
export function useSurveyAnswerDetailsController({ templateId, refId }: MultipleIdValue) {
  const formWrappers = shallowRef<FormWrapper[]>([])
  const index = ref(0)
  const formWrapper = computed(() => formWrappers.value[index.value])

  /** Loads the answers. Whoever is reading one stays with it when others come. */
  async function load() {
    // Without answers the survey itself is shown; the failure has been logged.
    const forms = await FormCacheService.loadFormsWithMultipleId(templateId, refId.id).catch(() => undefined)
    if (!forms) return
    const known = new Map(formWrappers.value.map((wrapper) => [wrapper.form.id, wrapper]))
    const shown = formWrapper.value
    formWrappers.value = complete(forms).map((wrapper) => known.get(wrapper.form.id) ?? wrapper)
    index.value = Math.max(0, shown ? formWrappers.value.indexOf(shown) : 0)
  }
  void load()
  useRefreshWhileShown('survey-answers', load)

  return {
    formWrapper,
    position: computed(() => index.value + 1),
    count: computed(() => formWrappers.value.length),
    showPreviousForm: () => void index.value--,
    showNextForm: () => void index.value++,
  }
}
