import { t } from '@/shell/languages/texts'
import { NotificationFactory } from './NotificationFactory'

/** For whoever has waited long enough for an answer: what was written follows by itself. */
export const tellSentLater = () => NotificationFactory.info(t('common.notification.sent_later'))
