// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { beforeAll, beforeEach, expect, it, onTestFinished, test, vi } from 'vitest'
import { PdfMakeService, type PdfElement } from '@/document/pdf/PdfMakeService'
import { XlsxService, type SheetRow } from '@/document/spreadsheet/XlsxService'
import { dayjs } from '@/shell/languages/dates'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { UserCacheService } from '@/user/data/UserCacheService'
import { formsOf } from '../../../backend/form/forms'
import type { ExportCell, ExportColumnType, FormAnswer, FormItem, FormWrapper } from '../data/Form'
import { FormCacheService as forms } from '../data/FormCacheService'
import { chooseColumn } from '../question/answering'
import { answerText } from './answerTexts'
import { exportFormsAsPdf } from './exports'
import { tableOf } from './exportTable'
import { FormExportService } from './FormExportService'
import { FormPdfExportService } from './FormPdfExportService'

/**
 * The services start once for the whole file, so forms sent by one test are still there in the
 * next.
 */
const backend = useBackend(() => {
  UserCacheService.start()
  forms.start()
})
beforeAll(async () => {
  await backend.signInHere('tom')
  // Signing in does not mean that the templates have arrived; the tests below take t3 from the
  // cache without checking for it.
  await vi.waitUntil(() => forms.getCachedFormTemplateWrapper('t3'))
})

/**
 * What the latest export wrote. Each further one replaces it, and nothing empties them between
 * tests.
 */
let pdf: PdfElement[] = []
let rows: SheetRow[] = []
beforeEach(async () => {
  // One test ends in German, and the others compare English texts.
  await ZvLanguageService.setLanguage('en')
  // Without logo and portraits no picture has to be fetched or converted for these files.
  vi.spyOn(PdfMakeService, 'loadTenantLogo').mockResolvedValue(undefined)
  vi.spyOn(UserCacheService, 'getUserBase64Image').mockResolvedValue(undefined)
  // Nothing is saved: the content is kept for the tests, and true stands for a file that was
  // saved.
  vi.spyOn(PdfMakeService, 'generateAndDownloadPdf').mockImplementation(async (content) => {
    pdf = content
    return true
  })
  // Keeps the whole table, in which row 0 holds the headers and the forms start at row 1.
  vi.spyOn(XlsxService, 'writeExcelFile').mockImplementation(async (_columns, table) => void (rows = table))
})

/**
 * Answers by the id of their question, chosen for their edges: null between ticked values, month 0
 * for January, and 0 as hour and as rating, which must not pass for empty.
 */
const answers: Record<string, FormAnswer> = {
  t3name: { value: 'Mara' },
  t3text: { value: 'Two\nlines' },
  t3topic: { otherValue: 'Ropes' },
  t3reply: { value: 't3reply2' },
  t3days: { values: ['t3days1', null, 't3days3'] },
  t3day: { year: 2027, month: 0, day: 5 },
  t3time: { hour: 0, minute: 7 },
  t3rate: { value: 0 },
  t3grid: { values: [{ rowId: 't3gridr1', columnId: 't3gridc2' }, null, { rowId: 't3gridr3', columnId: 't3gridc1' }] },
}
/**
 * Creates a form from t3, sends it with the answers above and returns it as loaded again. A
 * question without an entry is sent unchanged, since spreading undefined adds nothing.
 */
async function sendFilled() {
  const { form } = await forms.createForm(forms.generateFormWrapperInstance('t3')!.form)
  await forms.doNextStepForForm({ ...form, items: form.items.map((item) => ({ ...item, ...answers[item.id!] })) })
  return forms.loadForm(form.id)
}
/**
 * Finds texts at any depth by searching the JSON. A line break therefore appears as a backslash
 * and an n, which is why the expected text below is written "Two\\nlines".
 */
const textsIn = (content: unknown) =>
  Array.from(JSON.stringify(content).matchAll(/"text":"([^"]*)"/g), ([, text]) => text)

it('holds the rows of a grid that were ticked since the form was loaded', async () => {
  const wrapper = await sendFilled()
  const grid = wrapper.form.items.find(({ id }) => id === 't3grid')!
  // Changed only in the loaded object and not sent. Ships moves from the second column to the
  // first, "Very much", while History keeps its answer.
  chooseColumn(grid, grid.rows![0]!, grid.columns![0])
  await FormPdfExportService.generateFormPdf(wrapper)
  expect(textsIn(pdf)).toContain('[Ships] [Very much], [History] [Very much]')
})

it('holds every answer, in both languages', async () => {
  const wrapper: FormWrapper = await sendFilled()
  const expected = {
    en: ['Mara', 'Two\\nlines', 'Ropes', 'Phone', 'Monday, Friday', 'Tue, Jan 5, 2027', '0:07', '0'],
    de: ['Mara', 'Two\\nlines', 'Ropes', 'Telefon', 'Montag, Freitag', 'Di., 5. Jan 2027', '0:07', '0'],
  }
  const grid = { en: '[Ships] [A little], [History] [Very much]', de: '[Schiffe] [Etwas], [Geschichte] [Sehr]' }
  // The same wrapper is written in both languages, which shows that titles are chosen when the
  // file is made and not when the form is loaded.
  for (const language of ['en', 'de'] as const) {
    await ZvLanguageService.setLanguage(language)
    await FormPdfExportService.generateFormPdf(wrapper)
    const texts = textsIn(pdf)
    expect(texts).toEqual(expect.arrayContaining([...expected[language], grid[language]]))
    expect(texts).toContain(language === 'en' ? 'Completed by' : 'Erledigt von')
    // A stage that has nobody to name leaves out its heading too.
    expect(texts).not.toContain(language === 'en' ? 'Submitted by' : 'Eingereicht von')

    await FormExportService.generateExportFileAllForms(forms.getCachedFormTemplateWrapper('t3')!)
    // Rows are objects with numbers as keys, which JavaScript lists in ascending order, so the
    // values come in the order of the columns.
    const cells = Object.values(rows[1]!)
    const [ships, history] = language === 'en' ? ['A little', 'Very much'] : ['Etwas', 'Sehr']
    // The spreadsheet differs from the PDF file: date and time stay in the notation of the data,
    // the rating is a number, and each row of the grid has a column of its own.
    const table = [
      'Mara',
      'Ropes',
      expected[language][3],
      expected[language][4],
      '2027-01-05',
      '00:07',
      0,
      ships,
      history,
    ]
    expect(cells).toEqual(expect.arrayContaining(table))
    // A cell without a header, or a header without a cell, would shift the columns against each
    // other.
    expect(Object.keys(rows[0]!)).toHaveLength(cells.length)
  }
})

it('a PDF file names the state of a form, also before it is sent', async () => {
  // This form has only been generated and not sent, so its state is INIT, for which stateNames has
  // no entry.
  await FormPdfExportService.generateFormPdf(forms.generateFormWrapperInstance('t3')!)
  expect(textsIn(pdf)).toContain('In process')
})

it('files that could not be saved among many are tried again, and no others', async () => {
  const held = [await sendFilled(), await sendFilled(), await sendFilled()]
  // Only the first write fails; later ones fall back to the mock from beforeEach and succeed.
  // Clearing first removes the calls of earlier tests from the count.
  const written = vi.mocked(PdfMakeService.generateAndDownloadPdf).mockClear().mockResolvedValueOnce(false)
  const asked = vi.spyOn(ZvPopupService, 'confirm').mockResolvedValue(true)
  await exportFormsAsPdf(held)
  // Three files and one more try for the failed one make four writes, after a single question to
  // the user.
  expect([asked.mock.calls.map(([title]) => title), written.mock.calls.length]).toEqual([['Files missing: 1'], 4])
})

it('the files of all forms say how each stands now, and none is of a deleted one', async () => {
  const [sent, deleted] = [await sendFilled(), await sendFilled()]
  await forms.deleteForm(deleted.form.id)
  const written = vi.mocked(PdfMakeService.generateAndDownloadPdf).mockClear()
  const blocked = vi.spyOn(NotificationFactory, 'showWithSpinner')
  const steps: number[] = []
  // Both are outdated on purpose: one form no longer exists, and the other claims to be unsent
  // although it has been sent.
  const held = [deleted, { ...sent, form: { ...sent.form, flowState: 'INIT' as const } }]
  await exportFormsAsPdf(held, ({ done }) => steps.push(done))
  // For two forms the progress told is 0 and then 1, and the blocking spinner is not used.
  expect([steps, blocked.mock.calls]).toEqual([[0, 1], []]) // with many it takes minutes, in which people go on writing
  expect(written).toHaveBeenCalledOnce()
  // The outdated INIT would have been written as "In process", so its absence shows that the
  // form's present state was used.
  expect(textsIn(pdf)).not.toContain('In process')
  // The third argument is the file name: title, name without its comma, and day.
  expect(written.mock.calls[0]![2]).toBe(`Contact Keller Tom ${dayjs().format('YYYY-MM-DD')}`)
})

it('a spreadsheet of anonymous forms tells on which day somebody has sent one, but no minute', async () => {
  await sendFilled()
  const { formTemplate, ...held } = forms.getCachedFormTemplateWrapper('t3')!
  // The mark on the template is enough: the export hides the minute if either the template or one
  // of the given forms has it.
  const anonymous = { ...formTemplate.anonymous, INIT: true }
  await FormExportService.generateExportFileAllForms({ ...held, formTemplate: { ...formTemplate, anonymous } })
  const column = Object.values(rows[0]!).indexOf('Submitter - Submission date')
  expect(rows.at(-1)![column]).toMatch(/^\d{4}-\d\d-\d\d$/)
})

it('a spreadsheet keeps what was answered to questions, rows and choices that have gone, or have become another kind', async () => {
  const wrapper = await sendFilled()
  const { templates } = formsOf(backend.tenant())
  const template = templates.get('t3')!
  // What becomes of each question: two change their type, one loses a choice, one loses a row and
  // a column, and two vanish. An empty list removes a question.
  const changes: Record<string, (before: FormItem) => FormItem[]> = {
    t3name: (before) => [{ ...before, type: 'SCALE' }],
    t3text: (before) => [{ ...before, type: 'TEXT' }],
    t3reply: (before) => [{ ...before, choices: before.choices!.slice(0, 1) }],
    t3days: () => [],
    t3grid: (before) => [{ ...before, rows: before.rows!.slice(1), columns: before.columns!.slice(1) }],
    t3file: () => [],
  }
  // Questions that are not listed stay, since ?? replaces only a missing entry and not an empty
  // list.
  const items = template.items.flatMap((before) => changes[before.id!]?.(before) ?? before)
  templates.set('t3', { ...template, items })
  // The backend is shared by all tests in this file, so the template has to be put back even if an
  // expectation fails.
  onTestFinished(() => void templates.set('t3', template))
  const held = forms.getCachedFormTemplateWrapper('t3')!
  // The wrapper was loaded before the change and still holds the old questions; from it the export
  // takes the titles that the template has lost.
  await FormExportService.generateExportFileAllForms({ ...held, formTemplate: { ...held.formTemplate, items } }, [
    wrapper,
  ])
  const cells = Object.values(rows.at(-1)!).map((text, column) => `${rows[0]![column]}: ${text}`)
  // The name is blank because its column is now a scale that nobody has answered. "Phone" is the
  // choice that was cut off, and its title comes from the older form.
  expect(cells).toEqual(
    expect.arrayContaining(['Your name: ', 'Your message: Two\nlines', 'How may we answer?: Phone']),
  )
  // The row is still in the template, but its chosen column is gone and gets its title from the
  // form.
  expect(cells).toContain('What interests you? [History]: Very much')
  // Columns that only older answers use come last, each with the title it had then. The name
  // appears there a second time, with the answer given before the change.
  expect(cells.slice(-4)).toEqual([
    'Pictures: ',
    'Your name: Mara',
    'On which days?: Monday, Friday',
    'What interests you? [Ships]: A little',
  ])
})

/** Also a question that has had another type before keeps its choices. */
const item = (type: FormItem['type'], answer: FormAnswer) =>
  ({ id: 'q', type, ...answer, choices: [{ id: 'a', index: 0, title: { en: 'A' } }] }) as Partial<FormItem> as FormItem
// An empty or blank otherValue means that "Other" was chosen without a text, null that it was not.
// A time needs its hour, and an id without a choice is named as unknown.
test.each([
  [item('UPLOAD_DOCUMENT', { values: ['1', '2', '3'] }), '3 files'],
  [item('UPLOAD_IMAGE', { values: ['1'] }), '1 image'],
  [item('CHECKBOXES', { values: ['a', null, 'gone'], otherValue: 'B' }), 'A, unknown choice gone, B'],
  [item('CHECKBOXES', { values: ['a'], otherValue: '' }), 'A, Other'],
  [item('DROP_DOWN', { otherValue: ' ' }), 'Other'],
  [item('DROP_DOWN', { otherValue: null }), '[empty]'],
  [item('PARAGRAPH_TEXT', { value: 'Ropes' }), 'Ropes'],
  [item('TIME', { minute: 5 }), '[empty]'],
  [item('UPLOAD_IMAGE', { values: [] }), '[empty]'],
])('an answer in words: %o', (given, text) => {
  expect(answerText(given)).toBe(text)
})

it('a table has what was written, and what was chosen while the question still had choices', () => {
  const question = { ...item('PARAGRAPH_TEXT', {}), title: { en: 'Wishes' } }
  const definitions = [{ column: 0, type: question.type, itemId: 'q' }]
  // "Ropes" is no id of a choice and stays as written, while "a" is one and becomes its title "A".
  const records = ['Ropes', 'a'].map((value) => ({ data: [{ column: 0, value }] }))
  const table = tableOf({ definitions, records }, [question])
  expect([table.header, ...table.rows]).toEqual([['Wishes'], ['Ropes'], ['A']])
})

test('names whoever was deleted as such, and no visitor', () => {
  const types: ExportColumnType[] = ['USERID_SUBMITTER', 'USERNAME_SUBMITTER']
  const definitions = types.map((type, column) => ({ column, type }))
  // The first has an id without a name, which marks a deleted person. The second has neither, as
  // with a visitor, and stays blank.
  const records = [{ data: [{ column: 0, value: 'u7' }] }, { data: [] }]
  expect(tableOf({ definitions, records }, []).rows).toEqual([
    ['u7', 'Deleted user'],
    ['', ''],
  ])
})

// The date is built in local time, where month 4 is May, and is shown in local time again, so
// 10:00 holds in every time zone.
test.each<[ExportColumnType, Omit<ExportCell, 'column'>, string, string | number]>([
  ['USERNAME_PROCESSOR_2', { value: 'Mara' }, 'Second processor - Name', 'Mara'],
  [
    'SUBMISSION_DATE_SUBMITTER',
    { value: new Date(2026, 4, 1, 10).toISOString() },
    'Submitter - Submission date',
    '2026-05-01 10:00',
  ],
  ['STATE', { value: 'L2' }, 'State', 'In process'],
  ['STATE', { value: 'INIT' }, 'State', 'INIT'],
  ['STATE_CONFIRM', {}, 'Confirmed', ''],
  ['DROP_DOWN', { otherValue: '' }, 'unknown item', 'Other'],
  ['DROP_DOWN', { otherValue: null }, 'unknown item', ''],
  ['SCALE', { value: '7' }, 'unknown item', 7],
  ['SCALE', { value: 'x' }, 'unknown item', 'error no int'],
  ['UPLOAD_IMAGE', { value: '4' }, 'unknown item', '4 images'],
])('a column %s with %o', (type, cell, header, text) => {
  // No questions are passed, so a column can take its header only from its type; those of
  // questions become "unknown item".
  const table = tableOf({ definitions: [{ column: 0, type }], records: [{ data: [{ column: 0, ...cell }] }] }, [])
  expect([table.header[0], table.rows[0]![0]]).toEqual([header, text])
})

/** The survey of a template, as somebody who sees all its answers. */
async function findSurvey(templateId: string) {
  // Nothing here signs tom in again, so tests that need him belong above those that call this.
  await backend.signOutHere()
  await backend.signInHere('mara')
  await vi.waitUntil(() => forms.getCachedFormTemplateWrapper(templateId)) // visitors' templates are there before
  const [sending] = await forms.loadFormTemplateMultipleIds(templateId)
  return [forms.getCachedFormTemplateWrapper(templateId)!, sending!] as const
}

it('a wide table of a survey goes on in a second one, with the people again, by name', async () => {
  await FormExportService.generateExportFileCampaignOrSurvey(...(await findSurvey('t7')), true, 'Canteen')
  // The heading is a block without a table and is skipped; what remains is one list of rows for
  // each part.
  const tables = (pdf as { table?: { body: { text: string }[][] } }[]).flatMap(({ table }) =>
    table ? [table.body.map((row) => row.map(({ text }) => text))] : [],
  )
  const heads = tables.map(([head]) => head!)
  const people = ['User ID', 'Email / Mobile phone', 'Name']
  // Eight columns fit on a page and three of them are people, which leaves five for the rest: two
  // tables mean six to ten other columns.
  expect(heads.map((head) => head.slice(0, 3))).toEqual([people, people])
  expect(heads.flat()).toEqual(expect.arrayContaining(['Sent on', 'Declined', 'Wishes']))
  const names = tables[0]!.slice(1).map(([, , name]) => name!)
  // Makes sure that there are enough names for the order checked next to mean something.
  expect(names.length).toBeGreaterThan(5)
  expect(names).toEqual(names.toSorted((a, b) => a.localeCompare(b)))
})

it('the table of an anonymous survey tells on which day somebody has answered, but no minute', async () => {
  await FormExportService.generateExportFileCampaignOrSurvey(...(await findSurvey('t8')))
  // Forms without an answer have a blank here, and the empty list in its place drops them from the
  // result.
  const confirmed = rows.slice(1).flatMap((row) => row[3] || [])
  // Without this count the loop below would also pass on an empty list.
  expect(confirmed).toHaveLength(7)
  for (const moment of confirmed) expect(moment).toMatch(/^\d{4}-\d\d-\d\d$/)
})
