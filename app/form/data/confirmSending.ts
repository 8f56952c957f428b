import { noticeText } from '@/notification/noticeText'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { countText } from '@/shell/languages/countText'
import { t } from '@/shell/languages/texts'
import { inTime } from '@/shell/outbox/inTime'
import { UserService } from '@/shell/session/UserService'
import { paragraphs } from '@/ui/modal/markupText'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { UserCacheService } from '@/user/data/UserCacheService'
import { areFew } from './anonymity'
import type { FormAction, FormInstance } from './Form'
import { FormDataService } from './FormDataService'

/** The count can be missing, but nobody is asked over the page on which a session has ended. */
function goOn(error: unknown) {
  if (ServerErrorService.endsSession(error)) throw error
}

/** How many people a campaign or survey reaches besides its sender, or nothing when that can't be told. */
async function countOthers(form: FormInstance, { recipientIds, restriction }: Partial<FormAction>) {
  if (recipientIds) {
    // The list can have been changed while the text was written.
    const now = await withSpinner(() => inTime(FormDataService.loadForm(form.id).catch(goOn)))
    return (now ?? form).recipients?.L1?.find(({ id }) => id === recipientIds[0])?.reachedCount
  }
  const load = form.anonymous.L1 ? UserCacheService.loadReach : UserCacheService.loadAllowed
  const people = await withSpinner(() => load(restriction)).catch(goOn) // logged there
  return people?.filter(({ userId }) => userId !== UserService.getUserId()).length
}

/**
 * Asks before a campaign or survey goes to many, and warns when a few could be told apart by their anonymous answers. False: don't
 * send it.
 */
export async function confirmSending(form: FormInstance, recipients: Partial<FormAction>) {
  const { type, flowState, anonymous, notifications } = form
  if (type === 'form' || flowState !== 'INIT') return true
  const count = await countOthers(form, recipients)
  const isTelling = type === 'survey' && anonymous.L1 && areFew({ reachedCount: count })
  const reach = count === undefined ? [] : [t('form-view-questions.popup.body.send', { count: countText(count) })]
  return ZvPopupService.confirm(
    t(`form-view-questions.popup.title.${isTelling ? 'few_recipients' : (`send_${type}` as const)}`),
    isTelling ? t('form-view-questions.popup.body.few_recipients') : paragraphs(...reach, noticeText(notifications.L1)),
    t('common.button.send'),
  )
}
