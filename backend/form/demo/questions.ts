/*
 * Turns short notes into complete form items: `question` fills in defaults and expands texts into
 * options, then waits for the item's index.
 */
import type { FlowState, FormItem, FormItemType, FormOption } from '@/form/data/Form'
import type { Id, Multilingual } from '@/shell/records'
import { both } from '../../frame/people'

/** "Ja/Yes, Nein/No": choices, rows or columns, with ids such as "t1kind1". */
const options = (id: Id, texts: string): FormOption[] =>
  texts.split(', ').map((text, index) => {
    // Commas part the options and a slash the languages, so texts can contain neither ", " nor
    // "/". Without a slash, the German text serves for both.
    const [de, en] = text.split('/') as [string, string?]
    return { id: `${id}${index + 1}`, index, title: both(de, en ?? de) }
  })

const everywhere: FlowState[] = ['INIT', 'L1', 'L2', 'CONFIRM', 'CANCEL']

interface Details extends Partial<Omit<FormItem, 'choices' | 'rows' | 'columns'>> {
  choices?: string
  rows?: string
  columns?: string
}

/**
 * The index comes last, so that the position in the template's list decides it.
 */
export type Question = (index: number) => FormItem

/** A question, which the form's author answers unless `writable` says something else. */
export const question =
  (id: Id, type: FormItemType, title: Multilingual, { choices, rows, columns, ...details }: Details = {}): Question =>
  (index) => ({
    id,
    index,
    type,
    title,
    helpText: {},
    required: false,
    readable: everywhere,
    writable: ['INIT'],
    ...(choices && { choices: options(id, choices) }),
    ...(rows && { rows: options(`${id}r`, rows) }),
    ...(columns && { columns: options(`${id}c`, columns) }),
    ...details,
  })
