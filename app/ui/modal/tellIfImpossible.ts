import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t, type TextKey } from '@/shell/languages/texts'
import { popups } from './popups'
import { ZvPopupService } from './ZvPopupService'

/** Tells once what several parts of the app can notice at the same time. */
export function tellOnce(title: string, reason: string) {
  if (!popups.some(({ body }) => body === reason)) void ZvPopupService.alert(title, reason)
}

/** The reason for whoever only wanted to press something, or whose words aren't there any more. */
export const NOTHING_WRITTEN = 'common.popup.body.not_possible_anymore.nothing_written'

/** Tells people that what they were writing in has gone. */
export const tellImpossible = (reasonKey: TextKey = 'common.popup.body.not_possible_anymore') =>
  tellOnce(t('common.popup.title.not_possible_anymore'), t(reasonKey))

/**
 * For what somebody has written and the server refuses: when the right or the place for it has gone meanwhile, no other try
 * can help, and the user is told so. False for all other failures.
 */
export async function tellIfImpossible(error: unknown, isStillPossible: () => unknown, reasonKey?: TextKey) {
  const { badRequest, notFound } = ServerErrorService
  if (!badRequest(error) && !notFound(error)) return false
  const asked = (async () => isStillPossible())()
  if (await asked.catch((reason: unknown) => !notFound(reason))) return false
  tellImpossible(reasonKey)
  return true
}
