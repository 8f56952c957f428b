import type { KeyUnder } from '@/shell/languages/texts'
import type { FormType, SendingCounts, SendingStatistic } from '../data/Form'

type Progress = keyof SendingStatistic

interface Shown {
  /** The end of the text's key. */
  name: KeyUnder<'form-view-answers.label.statistic'>
  of: keyof SendingCounts
  /** Whom it counts, in this order. */
  lists: Progress[]
}

const contacted: Shown = {
  name: 'contacted',
  of: 'allCount',
  lists: ['unread', 'read', 'inWork', 'confirm', 'cancel', 'unregistered'],
}
const opened: Shown = { name: 'opened', of: 'openedCount', lists: ['read', 'inWork', 'confirm'] }
const unopened: Shown = { name: 'unopened', of: 'unopenedCount', lists: ['unread'] }
const canceled: Shown = { name: 'canceled', of: 'canceledCount', lists: ['cancel'] }
const unregistered: Shown = { name: 'unregistered', of: 'unregisteredCount', lists: ['unregistered'] }

/** How far the recipients have come, and who is left. Nobody works on a campaign or rejects it. */
export function sendingCounts(type: FormType, statistic: SendingCounts) {
  if (type === 'form') throw new Error(`SendingStatistic: Unsupported type ${type}`)
  const isSurvey = type === 'survey'
  const inWork: Shown = { name: `${type}.inWork`, of: 'inWorkCount', lists: ['inWork', 'confirm'] }
  const done: Shown = { name: `${type}.confirm`, of: 'confirmedCount', lists: ['confirm'] }
  const open: Shown = { name: `${type}.not_confirm`, of: 'notConfirmedCount', lists: ['unread', 'read', 'inWork'] }
  return {
    bars: [contacted, opened, ...(isSurvey ? [inWork] : []), done],
    figures: [
      unopened,
      open,
      ...(isSurvey && statistic.canceledCount ? [canceled] : []),
      ...(statistic.unregisteredCount ? [unregistered] : []),
    ],
  }
}

/** Old servers name people by their ids alone. */
export const peopleIn = (statistic: SendingStatistic, lists: Progress[]) =>
  lists.flatMap((list) =>
    ((statistic[list] ?? []) as ({ userId: string } | string)[]).map((entry) =>
      typeof entry === 'string' ? { userId: entry } : entry,
    ),
  )
