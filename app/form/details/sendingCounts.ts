import type { KeyUnder } from '@/shell/languages/texts'
import type { FormType, SendingStatistic } from '../data/Form'

type Progress = keyof SendingStatistic

interface Count {
  /** The end of the text's key. */
  name: KeyUnder<'form-view-answers.label.statistic'>
  /** Whom it counts, in this order. */
  lists: Progress[]
}

export const EVERYBODY: Progress[] = ['unread', 'read', 'inWork', 'confirm', 'cancel']
const contacted: Count = { name: 'contacted', lists: EVERYBODY }
const opened: Count = { name: 'opened', lists: ['read', 'inWork', 'confirm'] }
const unopened: Count = { name: 'unopened', lists: ['unread'] }
const canceled: Count = { name: 'canceled', lists: ['cancel'] }

/** How far the recipients have come, and who is left. Nobody works on a campaign or rejects it. */
export function sendingCounts(type: FormType, { cancel }: SendingStatistic) {
  if (type === 'form') throw new Error(`SendingStatistic: Unsupported type ${type}`)
  const isSurvey = type === 'survey'
  const inWork: Count = { name: `${type}.inWork`, lists: ['inWork', 'confirm'] }
  const done: Count = { name: `${type}.confirm`, lists: ['confirm'] }
  const open: Count = { name: `${type}.not_confirm`, lists: ['unread', 'read', 'inWork'] }
  return {
    bars: [contacted, opened, ...(isSurvey ? [inWork] : []), done],
    figures: [unopened, open, ...(isSurvey && cancel.length ? [canceled] : [])],
  }
}

/** Old servers name people by their ids alone. */
export const peopleIn = (statistic: SendingStatistic, lists: Progress[]) =>
  lists.flatMap((list) =>
    (statistic[list] as ({ userId: string } | string)[]).map((entry) =>
      typeof entry === 'string' ? { userId: entry } : entry,
    ),
  )
