import { t } from '@/shell/languages/texts'
import * as waysIn from '../registration/waysIn'

/** What leads to somebody's invitation. With company accounts alone there are no codes to send. */
export const invitationText = () => t(`common.label.show_invitation${waysIn.hasPasswords() ? '_code' : ''}`)
