/*
 * Supplies the menu entries above and below the sections. They are functions, so that the route,
 * the texts and the conditions are read at each call. The quiz appears only while it is active in
 * the public area, the inquiry only when there is a recipient for mails, and the photo only if, in
 * addition, the app isn't built for the browser. Those last two open dialogs rather than screens
 * and so are never marked as open.
 */
import {
  mdiCameraOutline,
  mdiEmailOutline,
  mdiHeadQuestionOutline,
  mdiHomeOutline,
  mdiInformationOutline,
} from '@quasar/extras/mdi-v7'
import { SendEmailService } from '@/account/support/SendEmailService'
import { NavigationService } from '@/navigation/NavigationService'
import { Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { router } from '@/shell/router'
import { nameOf } from '@/user/custom-fields/customFields'
import { openInquiry, openPhotoMail } from '../contact/openInquiry'
import { quiz } from '../quiz/quizResult'

/**
 * The part that entries with a screen of their own share. Unlike the entries of the sections they
 * have no id, so the route's name alone decides: page('quiz') is open at public.main.quiz, but not
 * at public.main.quiz_question.
 */
const page = (state: string) => ({
  isOpen: router.currentRoute.value.name === `public.main.${state}`,
  open: () => NavigationService.toPublicState(`public.main.${state}`),
})

/** The entry above the sections. */
export const startPage = () => ({ name: t('common.label.start'), icon: mdiHomeOutline, ...page('start') })

/** The entries below the sections. */
export const otherPages = () => [
  ...(quiz()?.activeInPublicArea
    ? [{ name: nameOf(quiz()!.names), icon: mdiHeadQuestionOutline, ...page('quiz') }]
    : []),
  ...(Config.IsBuildTargetBrowser || !SendEmailService.hasRecipient()
    ? []
    : [{ name: t('public-area.link.label.send_photo'), icon: mdiCameraOutline, isOpen: false, open: openPhotoMail }]),
  ...(SendEmailService.hasRecipient()
    ? [{ name: t('public-area.link.label.send_inquiry'), icon: mdiEmailOutline, isOpen: false, open: openInquiry }]
    : []),
  { name: t('common.label.info'), icon: mdiInformationOutline, ...page('info_and_help') },
]
