// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { writeMessage } from '../backend/chat/messages'
import { allFiles, changeFile, fileOf } from '../backend/document/files'
import { issueToken } from '../backend/frame/tokens'
import { PHONE, useApp } from './support'

const app = useApp()

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()
const tab = (page: Page, name: string) => page.locator('.group__tab', { hasText: name })
/**
 * Part of the text is enough, so "Crane plan" also finds "Crane plan, second floor"; with several
 * hits the latest counts.
 */
const message = (page: Page, text: string) => page.locator('.zv-message', { hasText: text }).last()
/** What the browser has asked before it reloads; the page stays. */
async function asksBeforeReload(page: Page) {
  const question = page.waitForEvent('dialog')
  // Not awaited: the reload hangs until the question is answered, and that happens below. As the
  // answer is to stay, the reload fails, and without `catch` the rejection would have nobody to
  // handle it.
  void page.reload().catch(() => undefined)
  const dialog = await question
  await dialog.dismiss()
  return dialog.type()
}

/** Pastes a file into the chat and confirms its details. */
async function sendFile(page: Page, name: string) {
  // A file can't be handed over to `evaluate` from outside, so it is made in the page and put into
  // a paste event like one from the clipboard.
  await page.locator('.composer .ProseMirror').evaluate((element, filename) => {
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File(['content'], filename))
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, name)
  await press(page, 'Next')
  await page.locator('.composer__send:enabled').click()
  // Cuts the name at its first dot: "Rota.docx" is awaited as "Rota".
  await message(page, name.replace(/\..*/, '')).waitFor()
}

test('a file that was sent is in the list of the group at once, and nobody undoes what another has changed', async () => {
  const page = await app.openGroup('g1')
  // The list is opened before anything is sent. So it is already loaded when the new file comes,
  // and has to take it up.
  await tab(page, 'Documents').click()
  await page.locator('.documents .file', { hasText: 'Interview' }).waitFor()
  await tab(page, 'Chat').click()
  await sendFile(page, 'Crane plan.docx')
  await tab(page, 'Documents').click()
  await page.locator('.documents .file', { hasText: 'Crane plan' }).waitFor()
  await tab(page, 'Chat').click()

  const { galleryId } = allFiles(app.tenant()).find(({ filename }) => filename === 'Crane plan.docx')!
  const path = `document/v1/group/g1/gallery/${galleryId}`
  const body = { name: 'Crane plan, second floor.docx', meta: { important: true } }
  // Another user renames the file and marks it as important after this page has received it under
  // its old name.
  await app.cause('act', { userId: 'u1', action: 'call', method: 'PUT', path, body })

  await message(page, 'Crane plan').getByRole('button', { name: 'Menu: Crane plan' }).click()
  await press(page, 'Edit document info')
  await page.getByLabel('Comment').fill('Please check')
  // With a changed comment, leaving has to be asked about in both ways, by Escape and by reload,
  // and the form is still there to be saved afterwards.
  await page.keyboard.press('Escape')
  await page.getByText('Discard changes?').waitFor()
  await press(page, 'Cancel')
  await page.getByText('Discard changes?').waitFor({ state: 'detached' })
  expect(await asksBeforeReload(page)).toBe('beforeunload')
  await press(page, 'Save')
  await message(page, 'Crane plan, second floor').getByText('Please check').waitFor()
  // The page has changed the comment alone. If saving sent back all that the page first knew of
  // the file, the old name would return and `important` would be lost.
  expect(fileOf(app.tenant(), galleryId)).toMatchObject({
    filename: 'Crane plan, second floor.docx',
    details: { comment: 'Please check', important: true },
  })

  const trash = { method: 'PUT', path: `${path}/user/u1`, body: { markedAsTrash: true } }
  await app.cause('act', { userId: 'u1', action: 'call', ...trash })
  const reader = await app.openGroup('g1', { as: 'lea' })
  await message(reader, 'Dieses Dokument wurde gelöscht').waitFor()

  // The tab with the documents lies behind the start page: nobody sees there what comes.
  await tab(reader, 'Dokumente').click()
  await reader.locator('.documents .file', { hasText: 'Interview' }).waitFor()
  await reader.locator('.home-logo:visible').click()
  const entry = reader.locator('[data-ready=home] li', { hasText: 'Project Harbour' })
  await entry.waitFor()
  await sendFile(page, 'Rota.docx')
  // The reader's window gets the focus again, so that the app fetches what has come. One message
  // and its file counted apart would make 2.
  await reader.evaluate(() => ['blur', 'focus'].forEach((name) => window.dispatchEvent(new Event(name))))
  await expect.poll(() => entry.locator('.q-badge').textContent()).toBe('1') // a message with its file is one
})

test('a document that has just come opens its menu on a phone; in a chat each may delete the files of the other', async () => {
  const rapid = app.tenant().groups
  const chat = [...rapid.values()].find(
    ({ rapid: isChat, ownerRestriction }) =>
      isChat && ['u3', 'u4'].every((id) => ownerRestriction.userIds.includes(id)),
  )!
  const page = await app.openGroup(chat.id, PHONE)
  const form = new FormData()
  form.append('file', new File(['%PDF'], 'Rota.pdf', { type: 'application/pdf' }))
  const headers = {
    'X-TENANT-KEY': 'tellimora',
    'X-AUTH-TOKEN': issueToken(app.tenant(), app.tenant().users.get('u3')!),
  }
  const url = `${app.origin}/service/message/v1/group/${chat.id}/user/u3/cm/7/document`
  // Checked first, so that an upload that was refused isn't taken for a failure of the page.
  expect((await fetch(url, { method: 'POST', headers, body: form })).status).toBe(200)

  await message(page, 'Rota').locator('button', { hasText: 'Rota' }).tap()
  await press(page, 'Delete document')
  await press(page, 'Yes, delete')
  await expect.poll(() => message(page, 'Rota').count()).toBe(0)
})

test('the sign of a document that has to be read goes when it was opened, and follows what its owner sets', async () => {
  const file = allFiles(app.tenant()).find(({ galleryId }) => galleryId === 'gd1')!
  // Nobody has opened the file yet, so the sign has a reason to be there. Setting the file
  // inactive and active again leaves this as it is; the download at the end counts as opening.
  changeFile(app.tenant(), file, { reads: [] })
  app.tenant().users.get('u1')!.language = 'en'
  const page = await app.openLink('/group/documents?groupId=g1', { as: 'mara' })
  const sign = tab(page, 'Documents').getByText('!')
  async function choose(action: string) {
    await page.locator('.documents .file', { hasText: 'Safety rules' }).getByRole('button', { name: 'Menu' }).click()
    await press(page, action)
  }
  await sign.waitFor()
  await choose('Set inactive')
  await sign.waitFor({ state: 'detached' })
  await choose('Set active')
  await sign.waitFor()
  await choose('Download file')
  await sign.waitFor({ state: 'detached' })
})

test('an important film counts as opened once it was played, not when it is only there, and stays in sight on a turned phone', async () => {
  // Read anew from the backend at each call.
  const opened = () => fileOf(app.tenant(), 'gd4')!.reads
  changeFile(app.tenant(), fileOf(app.tenant(), 'gd4')!, { reads: [], details: { important: true } })
  const page = await app.openLink('/group/documents?groupId=g1', PHONE)
  const entry = page.locator('.documents .file', { hasText: 'Einfahrt der Barge' })
  const duty = entry.getByText('Please open')
  await duty.waitFor()
  // The length is shown once the film's data has arrived. Checked earlier, the empty list of
  // readers wouldn't prove that loading alone doesn't count.
  await entry.getByText('0:02').waitFor()
  expect(opened()).toEqual([])
  const film = entry.locator('video')
  // The film lasts two seconds and could be over before the phone is turned.
  await film.evaluate((video: HTMLVideoElement) => (video.loop = true))
  await entry.locator('.video__start').click()
  await duty.waitFor({ state: 'detached' })
  expect(opened()).toEqual([{ userId: 'u4' }])
  await entry.getByRole('button').first().focus() // people press other things while they watch
  await page.setViewportSize({ width: 844, height: 390 })
  // The turned window is 390 high, so the lower edge of the film has to lie above that.
  await expect.poll(() => film.evaluate((video) => video.getBoundingClientRect().bottom)).toBeLessThan(390)
})

test('so does one that was sent as a message of its own, when it is played there', async () => {
  changeFile(app.tenant(), fileOf(app.tenant(), 'gd4')!, { reads: [] })
  const page = await app.openGroup()
  // Here the content is the id of the file. The page is already open, so the message has to reach
  // it while it runs.
  writeMessage(app.tenant(), 'g1', { cmId: 1, userId: 'u5', content: 'gd4', messageType: 'DOCUMENT' })
  await page.locator('.message-file .video__start').last().click()
  await expect.poll(() => fileOf(app.tenant(), 'gd4')!.reads).toEqual([{ userId: 'u4' }])
})
