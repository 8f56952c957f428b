import { is } from 'quasar'
import { isReplacingText, mergeRecords } from '@/tenant/mergeChanges'
import { changesOf } from '@/tenant/tenantChanges'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { NotificationFactory } from './NotificationFactory'
import { reportFailure } from './reportFailure'
import { ZvPopupService } from './ZvPopupService'

export interface Merging<T> {
  /** The record as the user has found it. */
  before: T
  /** As the server has it now. Nothing: the save itself tells what is wrong. False: the user has been told, and nothing is saved. */
  load(): Promise<T | false | undefined>
  /**
   * Whether a text of somebody else would be lost, which the user is asked about. False: nobody writes any, or it is asked
   * elsewhere.
   */
  isReplacing?: false | ((before: T, edited: T, newest: T) => boolean)
  merge?(before: T, edited: T, newest: T): T
}

interface Saving<T, Result> extends Partial<Merging<T>> {
  edited: T
  /** Asks once before others see what is saved. Nothing while there is no need to. */
  confirm?(merged: T): Promise<boolean> | undefined
  send(merged: T): Promise<Result>
}

/** It is always saved, or fails. */
interface Unasked<T, Result> extends Saving<T, Result> {
  load(): Promise<T | undefined>
  isReplacing: false
  confirm?: undefined
}

/** Two people have written the same text: only one of them can stay. */
const askToReplaceText = () =>
  ZvPopupService.confirm(
    t('channel.popup.title.post_changed'),
    t('channel.popup.body.post_changed'),
    t('common.button.yes_save_changes'),
  )

/** The last save whose answer got lost: the server can have done it. */
let unanswered: { before: object; edited: object } | undefined

/** What `edited` is based on: changes of the user's own that the server has without having said so are no one else's. */
function baseOf<T extends object>(before: T, newest: T): T {
  if (!unanswered || !is.deepEqual(unanswered.before, before)) return before
  const own = Object.entries(changesOf(before, unanswered.edited as T))
  const stored = own.filter(([name, value]) => is.deepEqual(value, newest[name as keyof T]))
  return { ...before, ...Object.fromEntries(stored) }
}

/**
 * The server takes a record as a whole: it gets the newest one with what was edited, so that nobody undoes others' changes. They
 * can make some while a question is open, so that it is loaded anew after each. They can also be faster by a moment: the server
 * refuses the record then, and it is merged again. Nothing when the user doesn't agree.
 */
export function saveMerged<T extends object, Result>(saving: Unasked<T, Result>): Promise<Result>
export function saveMerged<T extends object, Result>(saving: Saving<T, Result>): Promise<Result | undefined>
export async function saveMerged<T extends object, Result>(saving: Saving<T, Result>): Promise<Result | undefined> {
  const { edited, before: opened = edited, load, isReplacing = isReplacingText, merge = mergeRecords, send } = saving
  let { confirm } = saving
  /** What the user knows of, and the record as it is to be then: texts that only others write aren't at stake. */
  let agreed: { known: T; own: T } | undefined
  /** The change by somebody else that the last try hadn't seen. */
  let missed: unknown
  for (;;) {
    const newest = await load?.()
    if (newest === false) return undefined
    const before = newest ? baseOf(opened, newest) : opened
    const merged = newest ? merge(before, edited, newest) : edited
    const { known, own } = agreed ?? { known: before, own: edited }
    const isTextLost = newest && isReplacing && isReplacing(known, own, newest)
    if (isTextLost) {
      NotificationFactory.hide() // a spinner would lie over the question
      if (!(await askToReplaceText())) return undefined
    }
    const answer = confirm?.(merged)
    if (answer) {
      confirm = undefined
      if (!(await answer)) return undefined
    }
    if (isTextLost || answer) {
      if (newest) agreed = { known: newest, own: merged }
      continue
    }
    try {
      return await send(merged)
    } catch (error) {
      if (ServerErrorService.unanswered(error)) unanswered = { before: opened, edited }
      const change = ServerErrorService.changedSince(error)
      if (!change) throw error
      if (change === missed) throw outOfReach(error)
      missed = change
    }
  }
}

/** Tells the user that the record can't be saved, since its newest state doesn't arrive. */
function outOfReach(cause: unknown) {
  const error = new Error('saveMerged: The newest record is out of reach', { cause })
  reportFailure(error, error.message, { tell: true })
  return error
}
