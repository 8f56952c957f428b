/*
 * Describes the table of a batch's files: for each column its title, width, filter and how a row
 * becomes text or a sort key. The titles are translated on each call. The identifier column falls
 * back to the user id label without a batch, a custom field or a name for it, and the note column
 * exists only while some row has a note.
 */
import { t } from '@/shell/languages/texts'
import type { TableColumn } from '@/ui/table/tableRows'
import { nameOf } from '@/user/custom-fields/customFields'
import type { DocumentDispatchMapping } from '../data/Dispatch'
import type { EntryRow } from './entryRows'

/** What still needs the sender comes first, in every language. */
const STEPS: EntryRow['state'][] = ['ERROR', 'NEW', 'DELIVERED']

const noteColumn = (): TableColumn<EntryRow> => ({
  name: 'note',
  title: t('document-dispatch-delivery.label.note'),
  text: ({ note }) => note,
  width: 152,
  priority: 8,
  filter: 'choice',
})

/** The files of a batch; the column of the identifier has the name of the profile field. */
export const entryColumns = (
  batch: DocumentDispatchMapping | undefined,
  rows: readonly EntryRow[],
): TableColumn<EntryRow>[] => [
  {
    name: 'file',
    title: '',
    label: t('common.label.file'),
    text: () => '',
    width: 52,
    priority: 7,
    isSign: true,
  },
  {
    name: 'user',
    title: t('common.label.user'),
    text: ({ userName }) => userName,
    width: 180,
    grows: true,
    priority: 1,
    filter: 'text',
  },
  {
    name: 'filename',
    title: t('common.label.filename'),
    text: ({ documentName }) => documentName,
    width: 180,
    grows: true,
    priority: 3,
    filter: 'text',
  },
  {
    name: 'identifier',
    title: (batch?.customFieldId && nameOf(batch.customFieldNames ?? {})) || t('common.label.user-id'),
    text: ({ identifierValue }) => identifierValue,
    width: 120,
    grows: true,
    priority: 4,
    filter: 'text',
  },
  {
    name: 'sent',
    title: t('common.label.sent'),
    text: ({ deliveredDate }) => deliveredDate,
    // A file that hasn't been delivered has no date and yields an empty string.
    moment: ({ delivered = '' }) => delivered,
    width: 180,
    priority: 5,
    filter: 'choice',
  },
  {
    name: 'status',
    title: t('common.label.status'),
    text: ({ stateFormatted }) => stateFormatted,
    // The key is the position in STEPS followed by 0 with a note or 1 without: an ERROR row
    // without a note gives 01, a NEW one with a note 10 and without 11, so noted rows lead within
    // their state.
    order: ({ state, note }) => `${STEPS.indexOf(state)}${note ? 0 : 1}`,
    width: 140,
    priority: 2,
    filter: 'choice',
  },
  ...(rows.some(({ note }) => note) ? [noteColumn()] : []),
  {
    name: 'action',
    title: '',
    label: t('common.button.action'),
    text: () => '',
    width: 64,
    priority: 6,
    isSign: true,
  },
]
