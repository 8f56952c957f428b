// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { effectScope, type VNode } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { DocumentDataService } from '@/document/data/DocumentDataService'
import { MimeTypeService } from '@/document/data/MimeTypeService'
import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import { NavigationService } from '@/navigation/NavigationService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { PopupText } from '@/ui/modal/markupText'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { dispatchOf } from '../../../backend/dispatch/dispatch'
import { openFieldOf } from '@/user/custom-fields/openFieldOf'
import type { DocumentDispatchMappingEntry } from '../data/Dispatch'
import { DocumentDispatchCacheService } from '../data/DocumentDispatchCacheService'
import { useDeliverBatchController } from './DeliverBatchController'
import { rowsOf } from './entryRows'

/**
 * No view exists here, so the mock catches the page's handler and openPage calls it by hand. The
 * returned function says that the page is on the screen. The variable is set only when a
 * controller is made, long after the mock has been moved to the top.
 */
let enter: () => void
vi.mock('@/shell/useViewEvents', () => ({
  useViewEvents(events: { entered(): void }) {
    enter = events.entered
    return () => true
  },
}))

const backend = useBackend(() => DocumentDispatchCacheService.start())

/**
 * Opens the page as a sender sees it. The scope stands in for a component, and the handler exists
 * only after the controller has been made. The wait ends with the first row, so the batch must
 * have at least one file.
 */
async function openPage() {
  const page = effectScope().run(() => useDeliverBatchController('dd1', 'dm2'))!
  enter()
  await vi.waitUntil(() => page.rows.value.length)
  return page
}
/**
 * A question's text is a function that makes nodes; their children are the plain lines.
 */
const linesOf = (text: PopupText) => (text as () => VNode[])().map(({ children }) => children)

beforeEach(async () => {
  await backend.cause('reset')
  await backend.signInHere('lea')
})

// A file comes in either after the page has loaded its list, or while the question is open. Both
// times the first delivery must leave everything NEW, say why and show the new file. The second
// one starts from that list and delivers both.
test.each(['before', 'after'])('nothing leaves that another sender has added %s the question', async (when) => {
  const page = await openPage()
  // The server's own data, in the same process: setting an entry here acts like another sender,
  // and states can be read without a request.
  const { entries } = dispatchOf(backend.tenant()).batches.get('dm2')!
  const states = () => ['de4', 'new'].map((id) => entries.get(id)!.state)
  const add = () => entries.set('new', { ...entries.get('de4')!, id: 'new' })
  const asked = vi.spyOn(ZvPopupService, 'confirm').mockReset()
  // The mock answers yes, but in the second case slips the new file in first, after the question
  // was put together.
  asked.mockImplementation(() => {
    if (when === 'after') add()
    return Object.assign(Promise.resolve(true), { close: () => undefined })
  })
  if (when === 'before') add()
  const told = vi.spyOn(ZvPopupService, 'alert').mockReset().mockResolvedValue(true)
  await page.deliver()
  expect([states(), told.mock.calls[0]![0]]).toEqual([['NEW', 'NEW'], 'Documents changed in the meantime'])
  expect(page.rows.value.map(({ id }) => id)).toContain('new')
  // This replaces the implementation above, which would put a fresh NEW copy in again.
  asked.mockResolvedValue(true)
  await page.deliver()
  expect(states()).toEqual(['DELIVERED', 'DELIVERED'])
})

test('files that are just coming into the list have not changed in the meantime', async () => {
  const page = await openPage()
  const { entries } = dispatchOf(backend.tenant()).batches.get('dm2')!
  entries.set('new', { ...entries.get('de4')!, id: 'new' })
  const asked = vi.spyOn(ZvPopupService, 'confirm').mockReset().mockResolvedValue(false)
  // Left running on purpose: the delivery starts while the new file is still on its way into the
  // list. It must count as known by then, so the question comes up instead of the message about
  // changes.
  void page.loadEntries()
  await page.deliver()
  expect(asked).toHaveBeenCalledOnce()
})

test('the question before a delivery says whether people hear of it', async () => {
  const { deliver } = await openPage()
  const asked = vi.spyOn(ZvPopupService, 'confirm').mockReset().mockResolvedValue(false)
  const notification = { push: false, email: false, badge: false }
  // The last two cases differ from the first in one setting each, which shows that being important
  // or sending an email is enough alone. The defaults are written again in every round, so nothing
  // carries over from the one before.
  for (const settings of [{}, { important: true }, { notification: { ...notification, email: true } }]) {
    // An administrator has changed them since the page has opened.
    Object.assign(dispatchOf(backend.tenant()).batches.get('dm2')!, { important: false, notification, ...settings })
    await deliver()
  }
  // The last line of each question is the one about informing people.
  expect(asked.mock.calls.map(([, body]) => linesOf(body).at(-1))).toEqual([
    'Users will not be informed about the delivery.',
    'Users will be informed about the delivery.',
    'Users will be informed about the delivery.',
  ])
})

test('people who can not open their file, or get several, are pointed out before and after the delivery', async () => {
  const { entries } = dispatchOf(backend.tenant()).batches.get('dm2')!
  // Each copy gets its person from its name. The second file for P-1005 joins the one that the
  // batch already has, which makes the pair in the notes below.
  for (const documentName of ['Pay_P-1008.pdf', 'Pay_P-1029.pdf', 'Bonus_P-1005.pdf', 'Pay_P-1004.pdf'])
    entries.set(documentName, { ...entries.get('de5')!, id: documentName, documentName })
  const page = await openPage()
  // Sorted, because the order of the rows doesn't matter here. A row without a note ends in a
  // blank.
  const notes = () => page.rows.value.map(({ customFieldValue, note }) => `${customFieldValue} ${note}`).toSorted()
  const pointedOut = [
    'P-1002 ',
    'P-1004 ',
    'P-1005 2 documents',
    'P-1005 2 documents',
    'P-1008 Not registered',
    'P-1029 Deactivated',
    'P-1OO1 ',
  ]
  expect(notes()).toEqual(pointedOut)

  const asked = vi.spyOn(ZvPopupService, 'confirm').mockReset().mockResolvedValue(true)
  vi.spyOn(ZvPopupService, 'alert').mockReset().mockResolvedValue(true)
  await page.deliver()
  // Five files can leave: one each for P-1004, P-1008 and P-1029, and two for P-1005, so four
  // people. P-1002 isn't counted, having its file already, and P-1OO1 has letters instead of zeros
  // and fits nobody. The line about informing people is cut off.
  expect(linesOf(asked.mock.lastCall![1]).slice(0, -1)).toEqual([
    '5 documents for 4 people.',
    '1 person will have more than one.',
    '2 people cannot open theirs: not registered or deactivated.',
    '1 document has no recipient and will not be delivered.',
  ])
  // The delivery must not take the notes away: these people still can't open their files, or have
  // two.
  expect(notes()).toEqual(pointedOut)
  await page.deliver()
  expect(asked).toHaveBeenCalledOnce() // nothing is left to ask about
})

test('a file that nobody can get says why, and the delivery how many have left', async () => {
  await TenantConfigurationService.getTenantPropertiesFromServerViaTenantKey('tellimora')
  const tenant = backend.tenant()
  const { entries } = dispatchOf(tenant).batches.get('dm2')!
  const add = (documentName: string, more = {}) =>
    entries.set(documentName, { ...entries.get('de5')!, id: documentName, documentName, ...more })
  // Three more ways to fail: a name without the marker, a number that two users share, and a
  // person who is found while the file itself is missing.
  add('Pay.pdf')
  add('Pay_P-7.pdf')
  add('Pay_P-1004.pdf', { documentGalleryId: 'deleted' })
  for (const id of ['u16', 'u17']) tenant.users.get(id)!.custom1 = 'P-7'
  const page = await openPage()
  const reasons = () => page.rows.value.filter(({ state }) => state === 'ERROR').map(({ userName }) => userName)
  expect(reasons()).toEqual([
    'No user has exactly “P-1OO1”.',
    'No identifier after “_” in the file name.',
    '2 users have “P-7”.',
    'The file is missing. Please add it again.',
  ])

  vi.spyOn(ZvPopupService, 'confirm').mockResolvedValue(true)
  const told = vi.spyOn(ZvPopupService, 'alert').mockReset().mockResolvedValue(true)
  // The first delivery sends the one file that fits and leaves four. The second has nothing to
  // send but still says so, with 0 and 4, instead of staying silent.
  await page.deliver()
  await page.deliver()
  expect(told.mock.calls.map((texts) => texts.join(' – '))).toEqual([
    'Delivered documents: 1 – Not delivered: 4. The list shows why.',
    'Delivered documents: 0 – Not delivered: 4. The list shows why.',
  ])

  const { batch } = page
  const [entry] = page.rows.value.filter(({ id }) => id === 'de5')
  // Without a count the reason can't tell none from several, so it has to be worded for both.
  const fromElsewhere = { ...entry!, matchCount: undefined }
  const shownFor = (file: DocumentDispatchMappingEntry, its = batch.value!) => rowsOf([file], its, [])[0]!.userName
  expect(shownFor(fromElsewhere)).toBe('“P-1OO1” fits no single user.')
  // Here the batch names a field that has neither a known id nor a name, so the reason is about
  // the field and not about the file.
  expect(shownFor(fromElsewhere, { ...batch.value!, customFieldId: '0', customFieldNames: undefined })).toContain(
    'field that identified',
  )
  // With nobody kept from writing the field, people could give themselves another's number. This
  // reason goes before the one that the same file had above.
  tenant.properties.tenantConfigProfileFieldResponseList![0]!.writeProtection = []
  // The change was made on the server; the rows see it only after the properties have been loaded
  // again.
  await TenantConfigurationService.getTenantPropertiesFromServerViaTenantKey('tellimora')
  expect(shownFor(entry!)).toBe('Users can change their identifier themselves.')
})

test('the files find their people as soon as the field that names them is protected', async () => {
  const field = backend.tenant().properties.tenantConfigProfileFieldResponseList![0]!
  field.writeProtection = []
  const page = await openPage()
  const first = () => page.rows.value.find(({ id }) => id === 'de4')!.userName
  expect([first(), openFieldOf(page.batch.value!)]).toEqual([
    'Users can change their identifier themselves.',
    '“Personnel number”',
  ])
  field.writeProtection = ['ADMIN']
  // Loading the files is enough for the page to notice the protection: unlike in the test above,
  // the properties aren't fetched by hand. The file finds its person and no open field is left to
  // name.
  await page.loadEntries()
  expect([first(), openFieldOf(page.batch.value!)]).toEqual(['Weiß, Nina', undefined])
})

test('a file that another sender has added meanwhile is asked about before it is there twice', async () => {
  const page = await openPage()
  const { entries } = dispatchOf(backend.tenant()).batches.get('dm2')!
  // Only the server knows of this file. A check against the rows on the screen would miss it.
  entries.set('new', { ...entries.get('de4')!, id: 'new', documentName: 'Bonus_P-1005.pdf' })
  const picked = { fileInfo: { filename: 'Bonus_P-1005.pdf' } } as DocumentForUploadResult
  ZvModalService.showBrowserUploadDialog = async () => [picked]
  // Cancelling ends the adding here, so the picked file needs no more than its name.
  const asked = vi.spyOn(ZvPopupService, 'show').mockResolvedValue('CANCEL')
  await page.add()
  expect(asked).toHaveBeenCalledOnce()
})

test('once a wrongly named file is there again with the right name, its sender can delete it; one for nobody stays', async () => {
  const { entries } = dispatchOf(backend.tenant()).batches.get('dm2')!
  const wrong = entries.get('de5')!.documentName
  // This one is wrongly named as well, but points to another file's content. It must survive,
  // because nothing with the same content is added.
  entries.set('gone', { ...entries.get('de5')!, id: 'gone', documentName: 'Pay_P-1007.pdf', documentGalleryId: 'pd4' })
  const page = await openPage()
  // The bytes of the wrongly named file itself, so that the picked ones can be recognised as the
  // same document.
  const content = await DocumentDataService.getDocument({
    type: 'dispatch_mapping',
    firstLevelKey: 'de5',
    galleryId: 'pd5',
  })
  // The same content under two names: the first has zeros where the old name had letters and finds
  // its person, the second fits nobody and so replaces nothing.
  const picked = ['Pay_P-1001.pdf', 'The same for nobody.pdf'].map((name): DocumentForUploadResult => {
    const file = new File([content], name, { type: 'application/pdf' })
    return { fileInfo: MimeTypeService.lookupFileInfo(name), file }
  })
  ZvModalService.showBrowserUploadDialog = async () => picked
  const asked = vi.spyOn(ZvPopupService, 'confirm').mockReset().mockResolvedValue(true)
  await page.add()
  const question = (asked.mock.lastCall![1] as () => VNode)().children as string
  // The question may offer only the old wrong file. Any other name ending in .pdf would show up in
  // the matches, also the newly added one for nobody.
  expect(question.match(/\S+\.pdf/g)).toEqual([wrong])
  const left = page.rows.value.flatMap(({ documentName, state }) => (state === 'ERROR' ? documentName : []))
  expect(left.toSorted()).toEqual(['Pay_P-1007.pdf', 'The same for nobody.pdf'])
})

test('who deletes a file reads that its recipient loses it, also when another sender has just delivered it', async () => {
  const page = await openPage()
  const file = page.rows.value.find(({ id }) => id === 'de4')!
  // Answering no keeps the file, so the same row can be removed again below.
  const asked = vi.spyOn(ZvPopupService, 'showReallyDeleteQuestion').mockResolvedValue(false)
  await page.remove(file)
  // Delivered past the page, whose row still says NEW. The second question has to find out the
  // present state by itself.
  await DocumentDispatchCacheService.deliverDocumentDispatchMappingEntries(page.batch.value!)
  await page.remove(file)
  // Before the delivery the question needs no extra text; after it, the text names the person who
  // loses the file.
  expect(asked.mock.calls.map(([text]) => text)).toEqual([undefined, expect.stringContaining('Weiß, Nina')])
})

test('a batch that another sender has deleted leads to the others, and a kind that is gone leads home', async () => {
  // The spy also keeps the page from really going there, so the same page can be loaded again
  // further down.
  const toBatches = vi.spyOn(NavigationService, 'navigateToDocumentDispatchDefinition').mockReturnValue()
  const page = await openPage()
  await DocumentDispatchCacheService.deleteDocumentDispatchMapping(page.batch.value!)
  await page.loadEntries()
  expect(toBatches).toHaveBeenCalledExactlyOnceWith('dd1')

  dispatchOf(backend.tenant()).definitions.delete('dd1')
  await page.loadEntries()
  // Still the one call from before: the list of batches is no place to go when its kind is gone as
  // well.
  expect(toBatches).toHaveBeenCalledOnce()
  // The 404 makes the batch calls load the kinds again before they fail, which is why the kind is
  // missing from the cache right after.
  await expect(DocumentDispatchCacheService.loadDocumentDispatchMappings('dd1')).rejects.toMatchObject({ status: 404 })
  expect(DocumentDispatchCacheService.find('dd1')).toBeUndefined()
})
