import { computed, ref, shallowRef } from 'vue'
import type { FormWrapper, MultipleIdValue } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'
import { newestFirst } from '../data/formWrappers'

/** Those that are complete, the newest first. */
const complete = (forms: FormWrapper[]) =>
  forms
    .filter(({ form }) => form.flowState === 'CONFIRM')
    .toSorted((a, b) => newestFirst(a.formStartAt, b.formStartAt) || newestFirst(a.formDoneAt, b.formDoneAt))

/** The answers to a survey, one at a time. */
export function useSurveyAnswers({ templateId, refId }: MultipleIdValue) {
  const formWrappers = shallowRef<FormWrapper[]>([])
  const index = ref(0)

  // Without them the survey itself is shown; the failure has been logged.
  void FormCacheService.loadFormsWithMultipleId(templateId, refId.id).then(
    (forms) => (formWrappers.value = complete(forms)),
    () => undefined,
  )
  return {
    formWrapper: computed(() => formWrappers.value[index.value]),
    position: computed(() => index.value + 1),
    count: computed(() => formWrappers.value.length),
    showPreviousForm: () => void index.value--,
    showNextForm: () => void index.value++,
  }
}
