/*
 * Opens a popup with the rating component and passes the chosen score to the caller's send. A
 * spinner covers the sending; then the popup closes and a notification repeats the score.
 */
import { h } from 'vue'
import { t } from '@/shell/languages/texts'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import TranslationRating from './TranslationRating.vue'

/** Asks how good a translation is. After a failure, of which the user has been told, the question stays. */
export function rateTranslation(send: (score: number) => Promise<unknown>) {
  // Uses popup, which is assigned further down. That is early enough, as a score can be chosen
  // only after the popup has been shown.
  async function rate(score: number) {
    try {
      await withSpinner(() => send(score))
      // Comes after the awaited send, so a rejection skips both the closing and the success
      // message.
      popup.close()
      NotificationFactory.success(t('translation.notification.translation_rated_with_score', { score }))
    } catch (error) {
      reportFailure(error, 'TranslationController: Error rating a translation', { tell: true })
    }
  }
  const popup = ZvPopupService.show(
    t('translation.label.rate_translation'),
    () => h(TranslationRating, { onRate: rate }),
    {
      buttons: [{ text: t('common.button.cancel') }],
      dismissed: { answer: undefined },
    },
  )
}
