import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { UserCacheService } from '@/user/data/UserCacheService'
import { areFew } from './anonymity'
import type { FormAction, FormInstance } from './Form'

/** How many people a survey reaches besides its sender, or nothing when that can't be told. */
async function countOthers(form: FormInstance, { recipientIds, restriction }: Partial<FormAction>) {
  if (recipientIds) return form.recipients?.L1?.find(({ id }) => id === recipientIds[0])?.reachedCount
  const people = await withSpinner(() => UserCacheService.loadReach(restriction)).catch(() => undefined) // logged there
  return people?.filter(({ userId }) => userId !== UserService.getUserId()).length
}

/** Asks before a survey with anonymous answers goes to only a few people. False: don't send it. */
export async function mayReachFew(form: FormInstance, recipients: Partial<FormAction>) {
  if (form.type !== 'survey' || form.flowState !== 'INIT' || !form.anonymous.L1) return true
  if (!areFew({ reachedCount: await countOthers(form, recipients) })) return true
  return ZvPopupService.confirm(
    t('form-view-questions.popup.title.few_recipients'),
    t('form-view-questions.popup.body.few_recipients'),
    t('common.button.send'),
  )
}
