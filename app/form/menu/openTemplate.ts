import { router } from '@/shell/router'

/** The template whose page is on screen. */
export function openTemplateId() {
  const { name, params } = router.currentRoute.value
  return name === 'home.main.instance-list' ? params.formTemplateId : undefined
}
