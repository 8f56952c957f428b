/*
 * Gives forms, campaigns and surveys one Material Design icon each.
 */
import { mdiBullhornOutline, mdiClipboardTextOutline, mdiPoll } from '@quasar/extras/mdi-v7'

export const formIcons = { form: mdiClipboardTextOutline, campaign: mdiBullhornOutline, survey: mdiPoll }
