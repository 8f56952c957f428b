/*
 * Asks the publisher of a campaign or survey whether to send it now, and leads on to a new form of
 * that template after a yes.
 */
import { showToUsers } from '@/content/admin/showToUsers'
import { NavigationService } from '@/navigation/NavigationService'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { FormCacheService } from '../data/FormCacheService'

/** Nobody gets a campaign or survey by its publication: leads its publisher on to sending it. */
export async function offerSending(id: Id) {
  const template = FormCacheService.getCachedFormTemplateWrapper(id)?.formTemplate
  // A template that isn't in the cache ends here too: its permission reads as undefined, so no
  // question appears.
  if (!template?.currentUserHasPermissionToStartProcess || template.type === 'form') return
  const isWanted = await ZvPopupService.confirm(
    t(`add-or-edit-form-template.popup.title.${template.type}_published`),
    t('add-or-edit-form-template.popup.body.not_sent_yet'),
    t(`form-view-questions.label.${template.type}.send`),
    { cancelText: t('common.button.later') },
  )
  if (isWanted) showToUsers(true, () => NavigationService.navigateToNewForm(id))
}
