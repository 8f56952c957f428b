import { h, reactive } from 'vue'
import { t } from '@/shell/languages/texts'
import { ShownText, type PopupText } from '@/ui/modal/markupText'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { tickBox } from '@/ui/modal/tickBox'

/** What the members of the group hear of a change. */
export interface MemberNotice {
  notify: boolean
  message?: string
}

const ROWS = 3

export const newNotice = (): MemberNotice => reactive({ notify: true, message: '' })

/**
 * Asks before a change that others will see, and with a `notice` whether to tell them, with a message. What is written there
 * stands there again when the change fails, and isn't sent when nobody is to be told. Gives nothing when the user changes
 * their mind.
 */
export async function askAndNotify(
  title: PopupText,
  body: PopupText,
  okText: string,
  notice?: MemberNotice,
  options: { cancelText?: string; isNegative?: boolean } = {},
): Promise<MemberNotice | undefined> {
  const content = () => [h(ShownText, { text: body }), ...(notice ? noticeFields(notice) : [])]
  const isSure = await ZvPopupService.confirm(title, content, okText, {
    ...options,
    cssClass: 'publish-event-confirm-popup',
  })
  if (!isSure) return undefined
  return notice?.notify ? { ...notice } : { notify: false }
}

const noticeFields = (notice: MemberNotice) => [
  tickBox(t('events.popup.body.notify_members_option'), notice.notify, (isOn) => (notice.notify = isOn)),
  notice.notify &&
    h('textarea', {
      class: 'zv-popup__input zv-text-box is-long',
      rows: ROWS,
      value: notice.message,
      placeholder: t('common.placeholder.message'),
      'aria-label': t('common.placeholder.message'),
      onInput: ({ target }: Event) => void (notice.message = (target as HTMLTextAreaElement).value),
    }),
]
