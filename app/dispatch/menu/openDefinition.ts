import { router } from '@/shell/router'

/** The kind of personal documents whose page, or one of whose batches, is on screen. */
export function openDefinitionId() {
  const { name, params } = router.currentRoute.value
  return name === 'home.main.dispatch-definition' || name === 'home.main.deliver-dispatch-mapping'
    ? params.dispatchDefinitionId
    : undefined
}
