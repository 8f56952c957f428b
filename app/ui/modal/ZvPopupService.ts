import { h, ref } from 'vue'
import { t } from '@/shell/languages/texts'
import { ZvLocalSettings } from '@/shell/storage/ZvLocalSettings'
import { isComposing } from '../keyboard/isComposing'
import { ShownText, type PopupText } from './markupText'
import { NotificationFactory } from './NotificationFactory'
import { openPopup, type PopupContent, type PopupPromise } from './popups'
import { tickBox } from './tickBox'

interface PopupOptions {
  cancelText?: string
  cssClass?: string
  /** What the main button does can't be undone: it is red. */
  isNegative?: boolean
}

/** Stored for good once the user wants to see a question no more. */
interface DoNotShowAgainSetting {
  doNotShowThisDialogAnymore: true
  /** False when the answer that counts from now on was a no. */
  callCallback: boolean
}

interface DoNotShowAgainOptions extends PopupOptions {
  /** Shown as a notice in place of the popup. */
  infoIfSuppressed?: string
  /** A yes counts for good even without the tick. */
  storeAlsoWhenConfirmed?: boolean
  skipCallbackIfSuppressed?: boolean
  onShow?(): void
}

/** `true` or `false`: the answer. In place of a popup that isn't shown any more "callCallback" after a yes, else nothing. */
type AnswerCallback = (answer?: boolean | 'callCallback') => void

const SHEET_CLOSES = 500

/** A popup with buttons of the caller's choosing; resolves with what the pressed button's `onTap` returns. */
const show = <Answer>(
  title: PopupText,
  body: PopupText,
  { buttons, cssClass, dismissed }: PopupOptions & Pick<PopupContent, 'buttons' | 'dismissed'>,
) => openPopup<Answer | undefined>({ title, body, buttons, cssClass, kind: 'question', dismissed })

function confirm(title: PopupText, body: PopupText, okText = t('common.button.yes'), options: PopupOptions = {}) {
  return openPopup<boolean>({
    title,
    body,
    cssClass: options.cssClass,
    buttons: [
      { text: options.cancelText ?? t('common.button.cancel'), onTap: () => false },
      { text: okText, isMain: true, isNegative: options.isNegative, onTap: () => true },
    ],
    kind: 'question',
    dismissed: { answer: false },
  })
}

function alert(
  title: PopupText,
  body: PopupText,
  okText = t('common.button.ok_got_it'),
  { cssClass }: PopupOptions = {},
) {
  const buttons = [{ text: okText, isMain: true, onTap: () => true }]
  return openPopup<true>({ title, body, cssClass, buttons, kind: 'message', dismissed: { answer: true } })
}

const showReallyLeavePageQuestion = () =>
  confirm(
    t('common.notification.title.really_leave_page'),
    t('common.notification.body.really_leave_page'),
    t('common.button.yes_leave_page'),
  )

const confirmDeletion = (title: PopupText, body: PopupText): Promise<boolean> =>
  ZvPopupService.confirm(title, body, t('common.button.yes_delete'), { isNegative: true })

const showReallyDeleteQuestion = (body: PopupText = t('common.notification.body.really_delete')) =>
  confirmDeletion(t('common.notification.title.really_delete'), body)

/** An alert that can be switched off. */
const showWithDoNotShowAgainOption = (
  title: PopupText,
  body: PopupText,
  settingKey: string,
  infoIfSuppressed?: string,
) =>
  openUnlessSuppressed(settingKey, { infoIfSuppressed }, undefined, (withTick) =>
    alert(title, withTick(body), t('common.button.ok_understand'), { cssClass: 'no-access-to-contacts-popup' }),
  )

/** A question whose answer can be made to count for good. */
const confirmWithDoNotShowAgainOption = (
  title: PopupText,
  body: PopupText,
  okText: string,
  settingKey: string,
  callback?: AnswerCallback,
  options: DoNotShowAgainOptions = {},
) =>
  openUnlessSuppressed(settingKey, options, callback, (withTick) =>
    confirm(title, withTick(body), okText, { ...options, cssClass: 'no-access-to-contacts-popup' }),
  )

async function openUnlessSuppressed(
  settingKey: string,
  options: DoNotShowAgainOptions,
  callback: AnswerCallback | undefined,
  open: (withTick: (body: PopupText) => PopupText) => Promise<boolean>,
) {
  const stored = (await ZvLocalSettings.getProperty(settingKey)) as DoNotShowAgainSetting | undefined
  if (stored?.doNotShowThisDialogAnymore) {
    if (options.infoIfSuppressed) NotificationFactory.info(options.infoIfSuppressed)
    if (options.skipCallbackIfSuppressed) return
    return stored.callCallback ? callback?.('callCallback') : callback?.()
  }

  options.onShow?.()
  const ticked = ref(false)
  const box = () =>
    tickBox(t('common.label.do_not_show_this_dialog_again'), ticked.value, (isOn) => (ticked.value = isOn))
  const answer = await open((body) => () => [h(ShownText, { text: body }), box()])
  if (ticked.value || (options.storeAlsoWhenConfirmed && answer)) {
    const setting: DoNotShowAgainSetting = { doNotShowThisDialogAnymore: true, callCallback: answer }
    ZvLocalSettings.setProperty(settingKey, setting)
  }
  callback?.(answer)
}

/** Asks for one text; `promise` resolves with it, or with nothing after a cancel. */
function showWithInputField(inputType: string, okText: string, title: PopupText, body: PopupText) {
  const text = ref('')
  const input = () =>
    h('input', {
      id: 'popup-input-field',
      class: 'zv-popup__input zv-text-box',
      type: inputType,
      tabindex: 0,
      'data-autofocus': true,
      'aria-label': typeof title === 'string' ? title : undefined,
      onInput: (event: Event) => (text.value = (event.target as HTMLInputElement).value),
      onKeydown: (event: KeyboardEvent) => {
        if (event.key !== 'Enter' || isComposing(event)) return
        event.preventDefault() // the form that gets the focus back would be sent, too
        popup.close(true)
      },
    })
  const content = () => [h(ShownText, { text: body }), input()]
  const popup: PopupPromise<boolean> = confirm(title, content, okText)
  return { popup, promise: popup.then((confirmed) => (confirmed ? text.value : undefined)) }
}

export const ZvPopupService = {
  show,
  confirm,
  confirmDeletion,
  alert,
  showReallyLeavePageQuestion,
  showReallyDeleteQuestion,
  showWithDoNotShowAgainOption,
  confirmWithDoNotShowAgainOption,
  showWithInputField,
  /** Lets an action sheet close before the action opens a popup. */
  removeFlickeringOnIos: (action: () => void) => void setTimeout(action, SHEET_CLOSES),
}
