import type { KeyUnder } from '@/shell/languages/texts'
import { mdiCalendar, mdiClockOutline, mdiPaperclip, mdiTextLong, mdiTextShort } from '@quasar/extras/mdi-v7'
import type { FormItemType } from '../data/Form'

interface Question {
  name: KeyUnder<'add-or-edit-form-template.label.form-field-type'>
  hint?: [icon: string, text: KeyUnder<'add-or-edit-form-template.label'>]
}

/** Every kind of question, by the ends of the keys of its name and of what its editor says when it has nothing to set. */
export const questionTypes: Record<FormItemType, Question> = {
  TEXT: { name: 'text', hint: [mdiTextShort, 'short_text'] },
  PARAGRAPH_TEXT: { name: 'paragraph_text', hint: [mdiTextLong, 'long_text'] },
  MULTIPLE_CHOICE: { name: 'multiple_choice' },
  CHECKBOXES: { name: 'checkboxes' },
  DROP_DOWN: { name: 'drop_down' },
  UPLOAD_DOCUMENT: { name: 'file_upload', hint: [mdiPaperclip, 'add_file'] },
  UPLOAD_IMAGE: { name: 'image_upload', hint: [mdiPaperclip, 'add_image'] },
  SCALE: { name: 'scale' },
  GRID: { name: 'grid' },
  DATE: { name: 'date', hint: [mdiCalendar, 'date'] },
  TIME: { name: 'time', hint: [mdiClockOutline, 'time'] },
}
