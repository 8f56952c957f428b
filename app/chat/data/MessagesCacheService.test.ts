// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { later } from '@/testing/later'
import { readFileSync } from 'node:fs'
import { renderToString } from 'vue/server-renderer'
import { createSSRApp, h, type VNode } from 'vue'
import { afterEach, beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import { addLine, messagesOf, writeMessage } from '../../../backend/chat/messages'
import { filesOfGroup } from '../../../backend/document/files'
import { newsOf } from '../../../backend/notification/badges'
import type { CachedMessage } from './CachedMessage'

/**
 * One back end serves the tests of this file, and what one test writes is still there for the
 * next. Hence many of them take a count beforehand and compare what was added, or look at the end
 * of a list.
 */
const backend = useBackend()
type Browser = Awaited<ReturnType<typeof openBrowser>>
const browsers: Browser[] = []

// One user reads German: a test further down expects a German title in mara's browser, while the
// popup in tom's is English.
beforeAll(() => void (backend.tenant().users.get('u1')!.language = 'de'))
// `splice(0)` empties the list while it is walked, so no browser is closed a second time after the
// next test. What was opened with `openBrowser` alone has to be pushed by its test.
afterEach(() => {
  for (const browser of browsers.splice(0)) browser.close()
})

/** A browser of its own with a signed-in user. */
async function openBrowser(name: string, stored?: Record<string, unknown>) {
  // `stored` is what an earlier page has left in its storage. Handing it over is how a test
  // restarts the app: take `stored()`, close the old browser, open a new one with the copy.
  const browser = await backend.openClient(name, startChat, stored)
  await vi.waitFor(() => expect(browser.groups.getGroupWrappers()).not.toHaveLength(0))
  return browser
}

/**
 * Runs for each browser that opens. The services are imported here and not at the top of the file,
 * so they load with the browser. Toasts, the question popup and the database are replaced before
 * `start` is called, and what comes back are the handles by which tests drive and watch this one
 * browser.
 */
async function startChat() {
  const { appEvents } = await import('@/shell/events')
  const { ZvLanguageService: languages } = await import('@/shell/languages/ZvLanguageService')
  const { NotificationFactory } = await import('@/ui/modal/NotificationFactory')
  const { BadgeCacheService: badges } = await import('@/notification/badge/BadgeCacheService')
  const { GroupCacheService: groups } = await import('@/group/data/GroupCacheService')
  const { MessagesDataService: data } = await import('@/group/data/MessagesDataService')
  const { MessagesCacheService: messages } = await import('./MessagesCacheService')
  const { MessagesWebsocketService: socket } = await import('./MessagesWebsocketService')
  const loading = await import('./messageLoading')
  const keptFiles = await import('@/document/upload/keptFiles')
  const { transport } = await import('@/shell/http/transport')
  // The real `send` is kept, since `loseLine` and `meetPage` overwrite it and the way back has to
  // restore it.
  const { send } = transport
  await keepFilesIn(database)
  const told = vi.spyOn(NotificationFactory, 'error').mockResolvedValue()
  const { ZvPopupService } = await import('@/ui/modal/ZvPopupService')
  // One promise answers each question of this browser. It stays open until a test calls `answer`
  // or the app calls `close`, which means no unless told otherwise. After that a second question
  // would have the same answer at once, so tests count the calls as well.
  const question = later<boolean>()
  const asked = vi
    .spyOn(ZvPopupService, 'confirm')
    .mockReturnValue(Object.assign(question.promise, { close: (isWanted = false) => question.resolve(isWanted) }))
  groups.start()
  messages.start()
  const { computed } = await import('vue')
  /** As on a screen that was there before its group was opened. */
  const status = computed(messages.getMessagesLoadingStatus)
  // Reading it now makes the computed value remember `undefined`. `openChat` waits on the same
  // value, so it would hang if the status didn't react to a group that is opened later.
  expect(status.value).toBeUndefined()

  // Looks the list up anew at each call, as the array is replaced with each change. A group
  // without an entry gives an empty list.
  const list = (groupId: string) => messages.getCachedMessagesMap()[groupId]?.cachedSubmittedOrReceivedMessages ?? []
  /** Opens a chat; resolves when it is live. */
  async function openChat(groupId: string) {
    // The listener stands before the group is changed, otherwise the event could pass before
    // anybody waits for it. Loaded messages alone aren't enough either: without the socket a
    // message that is sent next could be missed.
    const announced = later()
    const stop = appEvents.on('groups:change-group', () => announced.resolve())
    await groups.setActiveGroup(groupId)
    await announced.promise
    stop()
    await vi.waitFor(() => expect([status.value, socket.isConnected()]).toEqual(['messages_loaded', true]))
  }
  const texts = (groupId: string) => list(groupId).map(({ content }) => content)
  // An answer with status 0 stands for a server that can't be reached. It is an answer, not a
  // rejection, so the code above the transport has to recognise it by its status.
  const lose = async () => ({ status: 0, headers: {} })
  // The status is 200, so a message that meets this page looks delivered to anyone who checks the
  // status alone. Its type and its content are what give it away.
  const page = { data: '<form>Sign in</form>', status: 200, headers: { 'content-type': 'text/html' } }
  return {
    files: keptFiles,
    loseLine: () => void (transport.send = lose),
    regainLine() {
      transport.send = send
      window.dispatchEvent(new window.Event('online'))
    },
    /** A network in between answers everything with its sign-in page. */
    meetPage: () => void (transport.send = async () => page),
    /** The browser hears of it with the next try only. */
    leavePage() {
      transport.send = send
      messages.goOn()
    },
    badges,
    groups,
    languages,
    data,
    messages,
    socket,
    loading,
    told,
    asked,
    answer: question.resolve,
    list,
    texts,
    open: openChat,
    /** Its services live on, and would go on sending. */
    close() {
      // Requests that begin after this never settle, so the old page can neither send twice nor
      // report a failure. A test that wants to restart takes `stored()` before, to have the state
      // of that moment.
      messages.closeGroupConnection()
      transport.send = () => new Promise(() => {})
    },
  }
}

/** The files that wait in the browser, whichever of its pages has put them there. */
const database = new Map<string, unknown>()
/**
 * All browsers of this file share the map, so a file that was kept by a closed page is found by
 * the one that follows it. Records whose key doesn't begin with 'file/' are dropped without a
 * word, and an unknown key gives `undefined`.
 */
async function keepFilesIn(files: typeof database) {
  const { Database } = await import('@/shell/storage/Database')
  vi.spyOn(Database, 'get').mockImplementation(async (key) => files.get(key) as never)
  vi.spyOn(Database, 'getKeys').mockImplementation(async () => [...files.keys()])
  vi.spyOn(Database, 'put').mockImplementation(
    async (record) => void (record.key.startsWith('file/') && files.set(record.key, record)),
  )
  vi.spyOn(Database, 'remove').mockImplementation(async (key) => void files.delete(key))
}

async function open(name: string, groupId: string, stored?: Record<string, unknown>) {
  const browser = await openBrowser(name, stored)
  // Registered before the chat opens, so that it is closed after the test even if opening fails.
  browsers.push(browser)
  await browser.open(groupId)
  return browser
}
/**
 * Counts requests, not messages. A message that fails with 500 is tried once more by itself, so
 * one failure goes unnoticed by its writer and two end in an error. The match has no group in it:
 * a request for any chat uses up a failure.
 */
const sendingFails = (times: number, status = 500) =>
  backend.cause('fail', { status, times, match: 'POST /service/message/v1/group/' })
const onServer = (groupId: string) => messagesOf(backend.tenant(), groupId)
/**
 * Compares the whole content, so 0 means lost and 2 means sent twice.
 */
const countOnServer = (groupId: string, text: string) =>
  onServer(groupId).filter(({ content }) => content === text).length
/** Nothing is new to the user any more. */
const readAll = (userId: string) =>
  backend.cause('act', { action: 'call', userId, method: 'PUT', path: 'badge/v1/user/reset', body: { userId } })
/**
 * While timers are faked, `vi.waitFor` moves them on by its interval at each check, so waiting
 * here also lets faked time pass.
 */
const until = (condition: () => unknown) => vi.waitFor(() => expect(condition()).toBeTruthy())
const find = (browser: Browser, groupId: string, text: string) =>
  browser.list(groupId).filter(({ content }) => content === text)

/** The pause before the slow attempts to connect never ends by itself then. */
function holdLongPause() {
  // The real `setTimeout` is taken before the spy replaces it, otherwise the replacement would
  // call itself.
  const begun = later()
  const wait = globalThis.setTimeout
  const timer = vi.spyOn(globalThis, 'setTimeout').mockImplementation(((
    work: () => void,
    ms?: number,
    ...values: unknown[]
  ) => {
    // The pause is recognised by its length alone. If that changes in the socket service, `begun`
    // never resolves and the test that waits for it hangs. Timers of another length run as usual.
    if (ms !== 4900) return wait(work, ms, ...values)
    begun.resolve()
    return wait(() => undefined)
  }) as typeof setTimeout)
  return { begun: begun.promise, stop: () => timer.mockRestore() }
}

/**
 * There is one key for each waiting message, so tests use the length of this list as their number.
 */
const unsent = (browser: Browser) => Object.keys(browser.stored()).filter((key) => key.startsWith('unsentMessages'))

/** Sends a recording, or an important message. */
async function sendFile({ messages }: Browser, name: string) {
  // The import is done before the function is returned. Calling that one sends at once, which lets
  // tests fix the order among several messages and go on with faked timers. Each call sends a new
  // file; a name that ends in 'm4a' makes it a recording, any other an important document.
  const { MimeTypeService } = await import('@/document/data/MimeTypeService')
  const isVoice = name.endsWith('m4a')
  return () =>
    messages.sendDocumentMessage(MimeTypeService.lookupFileInfo(name), new File([name], name), !isVoice, isVoice)
}
/**
 * Gives texts by their content and all else by its type, so that one list shows the order of both,
 * such as 'VOICE' followed by 'That was me'.
 */
const kindsOf = (messages: ReturnType<typeof onServer>) =>
  messages.map(({ messageType, content }) => (messageType === 'TEXT' ? content : messageType))

it('a message is in the other browser and once in both', async () => {
  const [mara, tom] = [await open('mara', 'g1'), await open('tom', 'g1')]
  const sending = mara.messages.sendTextMessage('<p>Hello</p>')
  // Checked before anything is awaited: the message has to stand in the list as soon as it is
  // written, not when the server answers.
  expect(find(mara, 'g1', '<p>Hello</p>')).toMatchObject([{ state: { state: 'sending' }, selfSubmitted: true }])
  await until(() => tom.texts('g1').at(-1) === '<p>Hello</p>')
  await sending
  // The writer gets the own message back over the socket. It has to be matched with the line that
  // is already there, which the next check proves: one entry, not two.
  await until(() => find(mara, 'g1', '<p>Hello</p>')[0]?.state?.state === 'received_from_websocket')
  expect(find(mara, 'g1', '<p>Hello</p>')).toHaveLength(1)
  expect(tom.list('g1').at(-1)).toMatchObject({ isNewMessage: true })
  expect(unsent(mara)).toEqual([])
})

it('what the server tells in a chat follows the language of the reader', async () => {
  const tom = await open('tom', 'g1')
  const told = () => tom.texts('g1').filter((text) => text.includes('system-message-link'))
  // Refused while the newest ones still load.
  for (let page = 0; page < 2; page++) await vi.waitFor(() => tom.messages.loadMoreMessages())
  // The list isn't loaded again here. The sentences of system messages are kept as their content,
  // so those already in the chat have to be written anew for the new language. Going to English
  // and then to German shows that it works more than once.
  await tom.languages.setLanguageAndNotify('en')
  expect(told().join()).toContain('has chosen a date')
  await tom.languages.setLanguageAndNotify('de')
  expect(told().join()).toContain('hat das Datum')
})

it('1,000 messages of four users arrive complete, once each and in order everywhere', async () => {
  const writers = [
    await open('mara', 'g1'),
    await open('tom', 'g1'),
    await open('jonas', 'g1'),
    await open('lea', 'g1'),
  ]
  const before = onServer('g1').length
  // All 1,000 calls start without waiting for each other. A text such as '2 17' names its writer
  // and its place, which is enough to check completeness and order later.
  const sent = writers.flatMap((writer, user) =>
    Array.from({ length: 250 }, (_, index) => writer.messages.sendTextMessage(`${user} ${index}`)),
  )
  await Promise.all(sent)
  const texts = onServer('g1')
    .slice(before)
    .map(({ content }) => content)
  expect(texts).toHaveLength(1000)
  for (const user of [0, 1, 2, 3]) {
    // The order is fixed within one writer only; how the four mix is left to the server. The space
    // after the number belongs to the pattern of the texts.
    const own = texts.filter((text) => text.startsWith(`${user} `))
    expect(own).toEqual(Array.from({ length: 250 }, (_, index) => `${user} ${index}`))
  }
  for (const { messages, texts: held } of writers)
    await vi.waitFor(async () => {
      // Whoever has missed many begins with the newest ones: the others are further up.
      if (held('g1').length < 1000) await messages.loadMoreMessages()
      // Here the order among the writers counts too: each browser has to show exactly the mixture
      // that the server holds. `slice(-1000)` leaves out what was in the chat before.
      expect(held('g1').slice(-1000)).toEqual(texts)
    })
})

it('a message goes out by itself after one failure, and with one tap after two, into its own chat', async () => {
  const mara = await open('mara', 'g1')
  await sendingFails(1)
  const resending = mara.messages.sendTextMessage('once')
  // The flag appears between the first failure and the second try. Looking at this moment proves
  // that the state is still 'sending' and no error flashes up.
  await until(() => find(mara, 'g1', 'once')[0]?.retry)
  expect(find(mara, 'g1', 'once')).toMatchObject([{ state: { state: 'sending' } }]) // nothing to do for the user yet
  await resending
  expect(find(mara, 'g1', 'once')).toMatchObject([{ retry: true, state: { key: 2 } }])
  expect(countOnServer('g1', 'once')).toBe(1)

  await sendingFails(2)
  const sending = mara.messages.sendTextMessage('twice')
  // The chat on screen changes while the message is failing. It has to remember the group for
  // which it was written, otherwise the second try or the tap below would put it into g2.
  await mara.open('g2')
  const failed = await sending
  expect(failed.state).toMatchObject({ state: 'error' })
  expect(mara.logged.mock.calls.map(([text]) => text).filter((text) => /new message/.test(text))).toHaveLength(4)
  await mara.messages.retrySendMessage(failed)
  expect([countOnServer('g1', 'twice'), countOnServer('g2', 'twice')]).toEqual([1, 0])
  expect([find(mara, 'g1', 'twice').length, find(mara, 'g2', 'twice').length]).toEqual([1, 0])
})

it('an unsent text outlives reload, cleared caches and a replaced list, and is sent once', async () => {
  const mara = await open('mara', 'g1')
  await sendingFails(2)
  await mara.messages.sendTextMessage('kept')
  const closed = mara.stored()
  mara.close()

  // Without this entry the chat list knows nothing of the message. What brings it back has to be
  // the separate record of unsent messages, and the two calls below clear the list once more to
  // prove it.
  delete closed.cachedMessagesMap // the cache made room for something else
  const again = await open('mara', 'g1', closed)
  again.messages.clearCacheForAllGroups()
  await again.messages.clearAndInit('g1')
  const [kept] = find(again, 'g1', 'kept')
  expect(kept).toMatchObject({ state: { state: 'error' } })
  // A message that had failed before the restart isn't sent by itself: the count stays 0 until the
  // tap.
  expect(countOnServer('g1', 'kept')).toBe(0)
  await again.messages.retrySendMessage(kept!)
  expect([countOnServer('g1', 'kept'), find(again, 'g1', 'kept').length]).toEqual([1, 1])
})

it('whoever signs out is asked while a message has still to go out, since it would be lost', async () => {
  const mara = await open('mara', 'g1')
  const { signOutForGood } = await import('@/account/settings/signOutForGood')
  const { ZvPopupService } = await import('@/ui/modal/ZvPopupService')
  const { UserService } = await import('@/shell/session/UserService')
  // Replaces the popup that `startChat` has set up with one that says no at once, so signing out
  // has to stop there: the user is still signed in, and the message still stored.
  const question = vi.spyOn(ZvPopupService, 'confirm').mockResolvedValue(false)
  await sendingFails(2)
  await mara.messages.sendTextMessage('on its way')
  await signOutForGood()
  expect([UserService.signedIn(), unsent(mara).length]).toEqual([true, 1])

  await mara.messages.retrySendMessage(find(mara, 'g1', 'on its way')[0]!)
  await until(() => !unsent(mara).length)
  // Not awaited, since the test goes by what can be seen: the session ends. The question was asked
  // once in all, so with nothing left to send nobody is asked.
  void signOutForGood()
  await until(() => !UserService.signedIn())
  expect(question).toHaveBeenCalledTimes(1)
})

it('a message whose answer was lost is recognised after a restart', async () => {
  const mara = await open('mara', 'g1')
  const sending = mara.messages.sendTextMessage('arrived')
  // The storage is copied while the request is on its way, so the copy says 'unsent' although the
  // message arrives a moment later. The new page has to find out that it is there, and neither
  // send it twice nor show it twice.
  const closed = mara.stored()
  await sending
  mara.close()
  const again = await open('mara', 'g1', closed)
  await until(() => find(again, 'g1', 'arrived')[0]?.state?.state === 'received_from_websocket')
  expect(find(again, 'g1', 'arrived')).toHaveLength(1)
})

it('a recording whose answer was lost is there once after a restart', async () => {
  const mara = await open('mara', 'g1')
  const before = onServer('g1').length
  const answer = await backend.hold('/cm/')
  // `hold` keeps back the answer while the back end does its work. `asked()` tells when the
  // request has come in, and closing the page after that leaves a recording that has arrived
  // without its sender knowing.
  const record = await sendFile(mara, 'voice.m4a')
  void record()
  const closed = mara.stored()
  await answer.asked()
  mara.close()

  const again = await open('mara', 'g1', closed)
  await until(() => !unsent(again).length)
  // The new page sends the recording again, as its record still waits. One 'VOICE' proves that the
  // back end and the app take both requests for the same message.
  expect(kindsOf(onServer('g1').slice(before))).toEqual(['VOICE'])
  expect(again.list('g1').at(-1)).toMatchObject({ messageType: 'VOICE', selfSubmitted: true })
  await answer.release()
})

it.each(['photo.png', 'plan.pdf'])('an attached %s whose answer was lost is in the group once', async (name) => {
  const mara = await open('mara', 'g1')
  const before = filesOfGroup(backend.tenant(), 'g1').length
  const answer = await backend.hold('/multipart')
  const file = new File([readFileSync('public/images/logo.png')], name)
  // An empty `galleryId` together with `keptAs` is a file that has still to be uploaded; one that
  // is already there comes with its id.
  const attached = { galleryId: '', filename: name, isImage: name === 'photo.png', keptAs: mara.files.keep(file) }
  void mara.messages.sendTextMessage(name, undefined, [attached])
  const closed = mara.stored()
  // The page closes after the file has reached the group and before its answer, so the stored
  // message doesn't know the id of the file. Sending again must not add a second one.
  await answer.asked()
  mara.close()

  const again = await open('mara', 'g1', closed)
  await until(() => !unsent(again).length)
  expect([filesOfGroup(backend.tenant(), 'g1').length - before, countOnServer('g1', name)]).toEqual([1, 1])
  await answer.release()
})

it('photos stand in their message and in the gallery as they were picked, though the second was there first', async () => {
  const mara = await open('mara', 'g1')
  const { UploadDocumentService } = await import('@/document/upload/UploadDocumentService')
  const photo = () => new File([readFileSync('public/images/logo.png')], 'photo.png')
  const second = (await UploadDocumentService.addGroupMessageDocumentOnBrowser('g1', photo()).done)!
  const first = { galleryId: '', filename: 'photo.png', isImage: true, keptAs: mara.files.keep(photo()) }
  // The first photo is still to be uploaded, while the second has been in the group since before.
  // Appending uploads as they come would give the order second, first.
  await mara.messages.sendTextMessage('', undefined, [first, second])
  const pictures = filesOfGroup(backend.tenant(), 'g1').filter(({ picture }) => picture)
  const ids = pictures.slice(-2).map(({ galleryId }) => galleryId)
  // Two orders are compared in one go: the second photo is the last one in the gallery, and the
  // ids in the message stand in the same order as there.
  expect([ids[1], onServer('g1').at(-1)!.imageEmbeddedGalleryIds]).toEqual([second.galleryId, ids])
})

it('a document stands in its message from the beginning, and among those of the group once the message is sent', async () => {
  const mara = await open('mara', 'g1')
  const { UploadDocumentService } = await import('@/document/upload/UploadDocumentService')
  const file = new File(['Gate 2'], 'gates.pdf')
  const attached = await UploadDocumentService.addGroupMessageDocumentOnBrowser('g1', file).done
  // Two failures keep the message from leaving although its document is already on the server.
  // That is the state to look at after the restart.
  await sendingFails(2)
  await mara.messages.sendTextMessage('Here it is', undefined, [attached!])
  const closed = mara.stored()
  mara.close()

  const again = await open('mara', 'g1', closed)
  const { ZvDocumentCacheService: documents } = await import('@/document/data/ZvDocumentCacheService')
  const [message] = find(again, 'g1', 'Here it is')
  const isListed = () => Boolean(documents.findDocument('g1', attached!.galleryId))
  // The id doesn't matter: the call makes the documents of the group load, so that a missing entry
  // below means 'not listed' and not 'not loaded yet'.
  await documents.loadDocument('g1', 'any')
  // `undefined` means that the lookup hasn't ended. Going on before that could take an unfinished
  // message for one whose document is there.
  await until(() => message!.documentMetaDataAlreadyDeleted !== undefined)
  expect(message).toMatchObject({ documentMetaDataAlreadyDeleted: false, addedDocuments: [{ filename: 'gates.pdf' }] })
  expect(isListed()).toBe(false)
  // The spy begins after the documents were loaded. The empty list of calls below therefore proves
  // that sending adds the document from what the app already holds, without asking the server
  // again.
  const request = vi.spyOn(
    (await import('@/document/data/DocumentDataService')).DocumentDataService,
    'findGroupGalleryMetadata',
  )
  await again.messages.retrySendMessage(message!)
  expect([isListed(), request.mock.calls]).toEqual([true, []])
})

it('what was sent in the moment of a crash stands in the chat alone, not in the field as well', async () => {
  const openDrafts = async () => {
    const messageDrafts = await import('../composer/messageDrafts')
    messageDrafts.start()
    return messageDrafts
  }
  const mara = await open('mara', 'g1')
  const drafts = await openDrafts()
  // The draft in g1 ends with an empty paragraph that the sent text lacks. Comparing the words
  // would miss that both are the same, so the id that the message takes over from its draft has to
  // connect them.
  const words = { g1: '<p>Sent</p><p></p>', g2: '<p>Not sent</p>' }
  for (const [groupId, messageContent] of Object.entries(words))
    Object.assign(drafts.draftOf(groupId), { messageContent })
  drafts.save()
  const { cmId } = drafts.draftOf('g1')
  // The copy is taken at once, with the draft still in storage beside the message that was made of
  // it, as nobody has cleared the field. This is the state that a crash leaves behind.
  void mara.messages.sendTextMessage('<p>Sent</p>', undefined, [], undefined, cmId)
  const closed = mara.stored()
  mara.close()

  const again = await openBrowser('mara', closed)
  browsers.push(again)
  const restored = await openDrafts()
  // The draft of g1 is empty as its words wait among the unsent messages; that of g2 was never
  // sent and has to survive untouched.
  expect(['g1', 'g2'].map((groupId) => restored.draftOf(groupId).messageContent)).toEqual(['', words.g2])
  await again.open('g1')
  await until(() => !unsent(again).length)
  expect([find(again, 'g1', '<p>Sent</p>').length, Object.keys(again.stored())]).toEqual([
    1,
    expect.not.arrayContaining(['newMessage/g1']),
  ])
})

it('what was waiting when the page closed goes out by itself, and a tap takes along what had failed before', async () => {
  const mara = await open('mara', 'g1')
  await sendingFails(2)
  await Promise.all(['failed 1', 'failed 2'].map((text) => mara.messages.sendTextMessage(text)))
  const failed = mara.stored()
  // The answer to the first message for g2 is held, so all three are still stored as waiting when
  // the page closes.
  const asked = await backend.hold('POST /service/message/v1/group/g2')
  for (const text of ['waiting 1', 'waiting 2', 'waiting 3'])
    void mara.messages.sendTextMessage(text, undefined, [], mara.groups.getGroupWrapper('g2'))
  await asked.asked()
  // For keys that are in both copies the older one wins: the messages of g1 are stored as failed,
  // whatever has become of them since. Those of g2 come from the newer copy.
  const closed = { ...mara.stored(), ...failed }
  mara.close()

  const again = await open('mara', 'g1', closed)
  const lastOf = (groupId: string, count: number) =>
    onServer(groupId)
      .slice(-count)
      .map(({ content }) => content)
  await until(() => lastOf('g2', 1)[0] === 'waiting 3')
  expect(lastOf('g2', 3)).toEqual(['waiting 1', 'waiting 2', 'waiting 3'])
  expect(again.texts('g1').slice(-2)).toEqual(['failed 1', 'failed 2'])
  expect(lastOf('g1', 2)).not.toContain('failed 1')
  // The tap is on the last message only, yet 'failed 1' goes out as well and before it. Sending
  // just the tapped one would turn the order round.
  await again.messages.retrySendMessage(again.list('g1').at(-1)!)
  expect(lastOf('g1', 2)).toEqual(['failed 1', 'failed 2'])
})

it.each([
  ['goes out in its order', true],
  ['stays in its chats', false],
])('what has waited for hours is asked about once, for all chats, and %s', async (_, isWanted) => {
  const mara = await open('mara', 'g1')
  // A map keeps the order in which it was filled, so `arrived()` gives three lists in the order
  // g1, g2, g6. Each holds just what has come since.
  const before = new Map(['g1', 'g2', 'g6'].map((groupId) => [groupId, onServer(groupId).length]))
  const arrived = () => [...before].map(([groupId, count]) => kindsOf(onServer(groupId).slice(count)))
  mara.loseLine()
  const write = (text: string, groupId = 'g1') =>
    mara.messages.sendTextMessage(text, undefined, [], mara.groups.getGroupWrapper(groupId))
  await Promise.all([
    write('I am at the door'),
    write('Nobody?'),
    write('Any news?', 'g2'),
    write('Half an hour', 'g6'),
  ])
  const closed = mara.stored()
  mara.close()
  // Ages in hours: 0.5 moves the date back by 1,800,000 ms. 'Nobody?' has none and stays young,
  // yet it has to wait too, since it stands behind a text of three hours in the same chat.
  const ages: Record<string, number> = { 'I am at the door': 3, 'Any news?': 50, 'Half an hour': 0.5 }
  for (const { message } of Object.values(closed as Record<string, { message?: CachedMessage }>))
    if (message?.content) message.creationDate -= (ages[message.content] ?? 0) * 3600_000

  const again = await open('mara', 'g1', closed)
  await until(() => again.asked.mock.calls.length && arrived()[2]!.length)
  // What is half an hour old goes out without a question, even while the one for the older
  // messages is open.
  expect(arrived()).toEqual([[], [], ['Half an hour']])
  // The second argument of the popup is a function that gives its content as nodes. It is rendered
  // to a string here to check what the user reads: the texts of both chats, in their order. With
  // the `s` flag the dots reach across line breaks.
  const body = again.asked.mock.calls[0]![1] as () => VNode[]
  const question = await renderToString(createSSRApp({ render: () => h('div', body()) }))
  expect(question).toMatch(/Project Harbour.*door.*Nobody.*Any news/s)
  again.answer(isWanted)
  if (isWanted) await until(() => !unsent(again).length)
  else await until(() => find(again, 'g1', 'Nobody?').at(-1)?.isRefused)
  // Neither another round of sending nor a new message may take along what its writer has refused.
  // After a yes there is nothing left to send, so the same lines do no harm.
  again.messages.goOn()
  await again.messages.sendTextMessage('Here I am')
  expect(arrived()).toEqual([
    [...(isWanted ? ['I am at the door', 'Nobody?'] : []), 'Here I am'],
    isWanted ? ['Any news?'] : [],
    ['Half an hour'],
  ])
  expect(again.asked).toHaveBeenCalledTimes(1)
  if (isWanted) return
  // Unlike a tap on a failed message, one on a refused message sends that one alone: 'I am at the
  // door' stays where it is.
  await again.messages.retrySendMessage(find(again, 'g1', 'Nobody?').at(-1)!)
  expect(arrived()[0]).toEqual(['Here I am', 'Nobody?'])
})

it('what has found no server goes out after a restart, though no chat becomes live', async () => {
  const mara = await open('mara', 'g1')
  await sendingFails(6, 0) // each of both tries asks three times
  expect((await mara.messages.sendTextMessage('cut off')).state).toMatchObject({ state: 'error' })
  const closed = mara.stored()
  mara.close()

  // The same call switches this on and off again. The socket refuses connections from here on, and
  // no chat is opened, so the message can't be brought out by a chat that becomes live.
  await backend.cause('socket', { action: 'refuse' })
  const again = await openBrowser('mara', closed)
  browsers.push(again)
  // `finally` lets the socket in again even when the wait fails, otherwise the tests that follow
  // would find no connection.
  await until(() => !unsent(again).length).finally(() => backend.cause('socket', { action: 'refuse' })) // no longer
  expect(countOnServer('g1', 'cut off')).toBe(1)
})

it('a chat that has found no server loads by itself, though its socket has held all the time', async () => {
  vi.useFakeTimers({ toFake: ['setInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const mara = await open('mara', 'g1')
  // The calls of this one service fail, while the socket goes on. A new connection, which would
  // load what was missed, therefore can't be what saves the chat.
  const ask = vi.spyOn(mara.data, 'listNew').mockRejectedValue(new Error('502'))
  await mara.groups.setActiveGroup('g6')
  const hasFailed = () => mara.messages.getMessagesLoadingStatus() === 'messages_loading_error'
  await until(() => hasFailed() && mara.socket.isConnected())
  ask.mockRestore()
  // Just `setInterval` is faked, so these 30 seconds run whatever repeats itself while requests
  // keep their real time. By then the chat has to have asked again.
  await vi.advanceTimersByTimeAsync(30_000)
  await vi.waitFor(() => expect(mara.list('g6')).not.toEqual([]))
})

it('no message overtakes another one, however long its request takes and whatever becomes of it', async () => {
  const mara = await open('mara', 'g1')
  const { MessagesDataService } = await import('@/group/data/MessagesDataService')
  const slow = later<unknown>()
  // The first request hangs, and later ones go to the real function. After 25 seconds there is
  // still one call: the second text waits for the first, however long that takes.
  const create = vi.spyOn(MessagesDataService, 'create').mockReturnValueOnce(slow.promise as never)
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const sent = ['slow 1', 'slow 2'].map((text) => mara.messages.sendTextMessage(text))
  await vi.advanceTimersByTimeAsync(25_000)
  vi.useRealTimers()
  expect(create).toHaveBeenCalledTimes(1)

  await sendingFails(1, 503)
  // The request succeeds, but what it gives is a page and no message, so it has to count as a
  // failure. The next request then meets the 503, and both texts end in an error.
  slow.resolve('<html>Welcome to our network</html>')
  await Promise.all(sent)
  expect(mara.list('g1').slice(-2)).toMatchObject([{ state: { state: 'error' } }, { state: { state: 'error' } }])
  // Sending a new text brings the two failed ones along, and they go first. The chat of the writer
  // has to show the same order as the server.
  await mara.messages.sendTextMessage('slow 3') // takes along what has just failed
  const texts = ['slow 1', 'slow 2', 'slow 3']
  expect(
    onServer('g1')
      .slice(-3)
      .map(({ content }) => content),
  ).toEqual(texts)
  expect(mara.texts('g1').slice(-3)).toEqual(texts)
})

it('a message on which the server fails again and again lets the later ones by after a while', async () => {
  const mara = await open('mara', 'g1')
  const { MessagesDataService } = await import('@/group/data/MessagesDataService')
  const { create } = MessagesDataService
  vi.spyOn(MessagesDataService, 'create').mockImplementation(async (groupId, message) => {
    // A new failure is set up before each try of this one text, so it can't get through however
    // often it is sent. The others meet a server that works.
    if (message.content === 'poison') await sendingFails(1)
    return create(groupId, message)
  })
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout'], shouldAdvanceTime: true })
  const texts = ['poison', 'later 1', 'later 2']
  await Promise.all(texts.map((text) => mara.messages.sendTextMessage(text)))
  const states = () =>
    mara
      .list('g1')
      .slice(-3)
      .map(({ content, state }) => [content, state?.key])
  // The later two are shown as failed as well, though nothing is wrong with them: they stand
  // behind the first one and can't overtake it yet.
  expect(states()).toEqual(texts.map((text) => [text, -1]))
  await vi.advanceTimersByTimeAsync(15_000)
  // After 15 seconds they still wait, so that a short trouble doesn't change the order. Within the
  // next ten they are let by.
  expect(countOnServer('g1', 'later 1')).toBe(0)
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  await until(() => countOnServer('g1', 'later 2'))
  expect(kindsOf(onServer('g1')).slice(-2)).toEqual(['later 1', 'later 2'])
  await until(() => unsent(mara).length === 1)
  // The first text has moved to the end of the list, behind those that were sent before it, and is
  // the one message still stored as unsent.
  expect(states().at(-1)).toEqual(['poison', -1])
})

it('a server that has failed for a while gets all messages in their order', async () => {
  const mara = await open('mara', 'g6') // its messages come from a later hour than those of the next tests
  const { MessagesDataService } = await import('@/group/data/MessagesDataService')
  const { create } = MessagesDataService
  let isWell = false
  vi.spyOn(MessagesDataService, 'create').mockImplementation(async (groupId, message) => {
    // In contrast to the test above, each text fails here as long as the server is ill, so nothing
    // shows that the first one is to blame. None may be let by.
    if (!isWell) await sendingFails(1)
    return create(groupId, message)
  })
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout'], shouldAdvanceTime: true })
  const texts = ['ill 1', 'ill 2', 'ill 3']
  await Promise.all(texts.map((text) => mara.messages.sendTextMessage(text)))
  const pass = async (seconds: number) => {
    // Goes on in steps of one second, so that promises settle and set their next timers in
    // between.
    for (let second = 0; second < seconds; second++) await vi.advanceTimersByTimeAsync(1000)
  }
  await pass(30) // the first one has failed alone by then
  isWell = true
  while (!countOnServer('g6', 'ill 3')) await pass(1)
  vi.useRealTimers()
  expect(kindsOf(onServer('g6')).slice(-3)).toEqual(texts)
})

it.each(['the line comes back', 'the app starts again', 'a network in between lets it through'])(
  'what was written without a server arrives whole and in its order when %s',
  async (end) => {
    const hasPage = end.startsWith('a network')
    let mara = await open('mara', 'g1')
    const { ZvFileCacheService } = await import('@/document/data/ZvFileCacheService')
    // The picture for the screen is held back until `resolve` below. The texts before the photo
    // have to arrive meanwhile, so showing it must not stand in the way of sending.
    const preview = later<string>()
    const showPhoto = vi.spyOn(ZvFileCacheService, 'getGalleryPreviewUrl').mockReturnValue(preview.promise)
    const [record, write] = [await sendFile(mara, 'voice.m4a'), await sendFile(mara, 'rules.pdf')]
    const before = onServer('g1').length
    if (hasPage) mara.meetPage()
    else mara.loseLine()
    const photo = new File([readFileSync('public/images/logo.png')], 'photo.png')
    const attached = { galleryId: '', isImage: true, keptAs: mara.files.keep(photo) }
    // Everything is written without a server, in a fixed order that mixes files and texts. Each
    // call ends all the same, since a message without a server stays stored and doesn't keep its
    // caller waiting.
    await Promise.all([
      write(),
      mara.messages.sendTextMessage('first'),
      mara.messages.sendTextMessage('second'),
      mara.messages.sendTextMessage('photo', undefined, [attached]),
      record(),
      mara.messages.sendTextMessage('Can you hear it?'),
      mara.messages.sendTextMessage('last'),
    ])
    if (end !== 'the app starts again') {
      if (hasPage) mara.leavePage()
      else mara.regainLine()
      // Waits until the photo was asked for and the text before it has arrived. Only then is the
      // preview given, so the test really passes through the moment in which both overlap.
      await until(() => showPhoto.mock.calls.length && countOnServer('g1', 'second'))
    } else {
      const closed = mara.stored()
      mara.close()
      // The storage holds the messages, while their files come from the shared map. Both have to
      // fit together for the restarted app to send the recording, the document and the photo.
      mara = await open('mara', 'g1', closed)
    }
    preview.resolve('')
    await until(() => !unsent(mara).length)
    const arrived = onServer('g1').slice(before)
    const order = ['DOCUMENT', 'first', 'second', 'photo', 'VOICE', 'Can you hear it?', 'last']
    expect(kindsOf(arrived)).toEqual(order)
    expect(arrived[3]!.imageEmbeddedGalleryIds).toHaveLength(1)
    // Once the messages have gone out, the files that were kept for them have to go as well;
    // otherwise they would fill the storage of the browser.
    await until(() => !database.size)
  },
)

it('a picture that was lost with the line shows in the open chat when it is back, and one that is gone isn’t asked for again', async () => {
  const tom = await openBrowser('tom')
  browsers.push(tom)
  const { ZvFileCacheService } = await import('@/document/data/ZvFileCacheService')
  // Two kinds of failure: a 404 is final, as the picture is gone, while a connection error says
  // nothing about the picture and is worth another try.
  const load = vi
    .spyOn(ZvFileCacheService, 'getGalleryPreviewUrl')
    .mockImplementation((_, id) => Promise.reject(id === 'gone-photo' ? { status: 404 } : 'Connection error'))
  for (const content of ['gone-photo', 'lost-photo'])
    writeMessage(backend.tenant(), 'g1', { userId: 'u1', messageType: 'IMAGE', content })
  await tom.open('g1')
  const tries = (photo: string) => load.mock.calls.filter(([, id]) => id === photo).length
  await until(() => tries('lost-photo') > 0)
  // Taken after the first round, when both were tried. From here on each request would succeed, so
  // an unchanged count shows that the app remembers which picture is gone.
  const before = tries('gone-photo')
  load.mockResolvedValue('a file')
  tom.regainLine()
  await vi.waitFor(() => expect(find(tom, 'g1', 'lost-photo')).toMatchObject([{ imageUrl: 'a file' }]))
  expect(tries('gone-photo')).toBe(before)
})

it('a file that the server refuses is sent again only when its writer says so', async () => {
  const mara = await open('mara', 'g1')
  vi.spyOn((await import('@/ui/modal/NotificationFactory')).NotificationFactory, 'error').mockResolvedValue()
  const record = await sendFile(mara, 'voice.m4a')
  const before = onServer('g1').length
  await backend.cause('fail', { match: '/cm/', status: 413, times: 1 })
  await record()
  await mara.messages.sendTextMessage('Too large?')
  // The refused recording stays stored, but the text behind it goes out. Waiting would make no
  // sense, since the recording can't leave without its writer.
  expect([kindsOf(onServer('g1').slice(before)), unsent(mara).length]).toEqual([['Too large?'], 1])
  await mara.messages.retrySendMessage(mara.list('g1').find(({ state }) => state?.state === 'error')!)
  await until(() => !unsent(mara).length)
})

it('texts wait for a recording that stands before them, but not for minutes', async () => {
  const mara = await open('mara', 'g6')
  const record = await sendFile(mara, 'voice.m4a')
  // One failure for the recording while the text could go at once. The order 'VOICE', then text,
  // shows that it waits through the second try.
  await backend.cause('fail', { match: '/cm/', status: 0 })
  await Promise.all([record(), mara.messages.sendTextMessage('That was me')])
  expect(kindsOf(onServer('g6')).slice(-2)).toEqual(['VOICE', 'That was me'])

  const { UploadService } = await import('@/document/upload/UploadService')
  const slow = later<object>()
  // This upload neither ends nor fails until the test says so. The text still waits after 170
  // seconds and is out after 190, so the limit lies between.
  const upload = vi.spyOn(UploadService, 'uploadDocument').mockReturnValue(slow.promise)
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout'] })
  void record()
  const sent = mara.messages.sendTextMessage('Can you hear me?')
  await vi.advanceTimersByTimeAsync(170_000)
  expect(countOnServer('g6', 'Can you hear me?')).toBe(0)
  await vi.advanceTimersByTimeAsync(20_000)
  vi.useRealTimers()
  await sent
  await mara.messages.sendTextMessage('Hello?')
  expect([countOnServer('g6', 'Can you hear me?'), countOnServer('g6', 'Hello?')]).toEqual([1, 1])
  // Giving up the wait doesn't give up the recording: its upload was started once, isn't begun
  // anew by later messages, and ends normally when the line is done with it.
  expect([upload.mock.calls.length, unsent(mara).length]).toEqual([1, 1])
  slow.resolve({})
  await until(() => !unsent(mara).length)
})

it.each([
  ['waits for a photo that comes within a minute or two', 40, 0],
  ['does not wait for a film of half an hour', 2, 1],
])('what is written behind files %s', async (_, percent, count) => {
  const mara = await open('mara', 'g6')
  const { UploadService } = await import('@/document/upload/UploadService')
  const slow = later<never>()
  vi.spyOn(UploadService, 'uploadDocument').mockImplementation((_url, _file, _record, options) => {
    // After 15 seconds 40 percent are done, which at that pace leaves about 23 seconds. With 2
    // percent the whole takes 750 seconds, so 735 are left and the text had better go.
    setTimeout(() => options?.onProgress?.(percent), 15_000)
    return slow.promise
  })
  const attached = { galleryId: '', keptAs: mara.files.keep(new File(['x'], 'x.pdf')) }
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  void mara.messages.sendTextMessage('', undefined, [attached])
  // The message with the file makes no call here while its upload runs, so each call that is
  // counted belongs to the text behind it.
  const create = vi.spyOn(mara.data, 'create')
  void mara.messages.sendTextMessage('That is the broken one')
  await vi.advanceTimersByTimeAsync(30_000)
  vi.useRealTimers()
  expect(create).toHaveBeenCalledTimes(count)
  // Ends the upload that is still open, so that it doesn't hang on after the test.
  slow.reject(new Error('enough'))
})

it('where words get through but no file, they wait for it some minutes and no longer', async () => {
  const mara = await open('mara', 'g6')
  const { UploadService } = await import('@/document/upload/UploadService')
  // Uploads alone fail, as if there were no server, while texts still get through. A wait that
  // ends only when the server can't be reached at all, or when the upload ends, would go on
  // forever here.
  vi.spyOn(UploadService, 'uploadDocument').mockRejectedValue({ status: 0 })
  const attached = { galleryId: '', keptAs: mara.files.keep(new File(['x'], 'x.pdf')) }
  const before = onServer('g6').length
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  await Promise.all([
    mara.messages.sendTextMessage('The plan', undefined, [attached]),
    mara.messages.sendTextMessage('Turn it round'),
  ])
  expect(unsent(mara)).toHaveLength(2)
  await vi.advanceTimersByTimeAsync(180_000)
  mara.messages.goOn()
  // One message remains, the one with the file. The text has gone out after the minutes that
  // passed above, and not at once, as the check for two before shows.
  await until(() => unsent(mara).length === 1)
  vi.useRealTimers()
  expect(kindsOf(onServer('g6').slice(before))).toEqual(['Turn it round'])
})

it('an attached file whose line hangs does not hold up those in other chats', async () => {
  const mara = await open('mara', 'g1')
  const { UploadService } = await import('@/document/upload/UploadService')
  // The first upload hangs for good, and the next one is real.
  const upload = vi.spyOn(UploadService, 'uploadDocument').mockReturnValueOnce(later<never>().promise)
  const send = (text: string, groupId: string) => {
    const attached = { galleryId: '', keptAs: mara.files.keep(new File([text], `${text}.pdf`)) }
    return mara.messages.sendTextMessage(text, undefined, [attached], mara.groups.getGroupWrapper(groupId))
  }
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  void send('hangs', 'g1')
  void send('travels', 'g2')
  await vi.advanceTimersByTimeAsync(15_000)
  // After 15 seconds the second file hasn't begun, so uploads run one after the other. Ten seconds
  // later the hanging one has lost its place, and the file for g2 gets through.
  expect(upload).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  await until(() => countOnServer('g2', 'travels'))
})

it('the first chat is live at once, though the client took long to load and the broker confirms nothing', async () => {
  const stomp = await import('@stomp/stompjs')
  // No receipt is ever reported, so a chat that waits for the broker to confirm its subscription
  // would not become live.
  vi.spyOn(stomp.Client.prototype, 'watchForReceipt').mockReturnValue()
  // `doMock` isn't hoisted and counts for imports that follow, so it has to stand before the
  // browser is opened. The 600 ms make the client arrive late.
  vi.doMock('@stomp/stompjs', async () => {
    await new Promise((resolve) => setTimeout(resolve, 600))
    return { ...stomp }
  })
  const mara = await openBrowser('mara')
  browsers.push(mara)
  const start = Date.now()
  await mara.open('g1')
  expect(Date.now() - start).toBeLessThan(5000) // no pause as after a failed attempt
  vi.doUnmock('@stomp/stompjs')
  vi.restoreAllMocks()
})

it('what came while the line was down is there once, also with a renewed token and own messages in between', async () => {
  const [mara, tom] = [await open('mara', 'g1'), await open('tom', 'g1')]
  const older = tom.list('g1')[0]!
  // Refusing comes before dropping: the other way round the client could be back before anything
  // was missed. The same call further down lets it in again.
  await backend.cause('socket', { action: 'refuse' })
  await backend.cause('socket', { action: 'drop' })
  await until(() => tom.socket.getConnectionStatus() === 'connecting')
  await mara.messages.sendTextMessage('missed 1')
  await tom.messages.sendTextMessage('own')
  await mara.messages.sendTextMessage('missed 2')
  await backend.cause('token', { userId: 'u4' })
  await backend.cause('socket', { action: 'refuse' })
  await until(() => tom.texts('g1').includes('missed 2'))
  await tom.messages.sendTextMessage('after')
  expect(tom.texts('g1').slice(-4)).toEqual(['missed 1', 'own', 'missed 2', 'after'])
  // `toBe` compares the object itself. Loading the list anew would show the same texts but with
  // other objects, and somebody who reads further up would lose their place.
  expect(tom.list('g1')[0]).toBe(older) // the list was not replaced
  await until(() => mara.texts('g1').slice(-4).join() === 'missed 1,own,missed 2,after')

  // A request can hang in the connection from before the gap until its time is over.
  const hanging = later<never>()
  // This load still runs when the line drops, and it began before 'missed 3' was written. The new
  // connection has to load on its own account once the old request is over, instead of trusting
  // that one.
  vi.spyOn(tom.data, 'listNew').mockReturnValueOnce(hanging.promise)
  void tom.messages.loadMissedNewMessagesForActiveGroup()
  await backend.cause('socket', { action: 'refuse' })
  await backend.cause('socket', { action: 'drop' })
  await until(() => !tom.socket.isConnected())
  await mara.messages.sendTextMessage('missed 3')
  await backend.cause('socket', { action: 'refuse' })
  await until(() => tom.socket.isConnected())
  hanging.reject(new Error('Its time is over'))
  await until(() => tom.texts('g1').includes('missed 3'))
})

it.each([
  [60, true],
  [130, false],
])('after %i missed messages all of them are there, and the list is kept: %j', async (count, isKept) => {
  const [mara, tom] = [await open('mara', 'g1'), await open('tom', 'g1')]
  const older = tom.list('g1')[0]!
  await backend.cause('socket', { action: 'refuse' })
  await backend.cause('socket', { action: 'drop' })
  await until(() => tom.socket.getConnectionStatus() === 'connecting')
  const texts = Array.from({ length: count }, (_, index) => `${count} missed ${index}`)
  await Promise.all(texts.map((text) => mara.messages.sendTextMessage(text)))
  const messageNewList = onServer('g1').slice(-count)
  // The badges name all missed messages as new, as they would after an absence, so the list also
  // knows where the new ones begin.
  Object.assign(tom.groups.getGroupWrapper('g1')!, { badges: { messageNewList } })
  await backend.cause('socket', { action: 'refuse' })
  await until(() => tom.texts('g1').at(-1) === texts.at(-1))
  // With 60 missed messages the gap is filled and the old objects stay; with 130 the list begins
  // anew. The next check holds for both: nothing is missing at the end.
  expect(tom.list('g1').includes(older)).toBe(isKept)
  expect(tom.texts('g1').slice(-count)).toEqual(texts)
})

it('where calls come through, but no line for chats, whoever looks at one gets what others write', async () => {
  const [mara, tom] = [await open('mara', 'g1'), await open('tom', 'g1')]
  await backend.cause('socket', { action: 'refuse' })
  await backend.cause('socket', { action: 'drop' })
  await until(() => tom.socket.getConnectionStatus() === 'connecting')
  // Tells whether the chat was reported as read. In the first round the chat is unwatched and the
  // messages come without it; in the second one it is watched, and one report follows.
  const seen = vi.spyOn(tom.badges, 'resetBadgeMessageNew')
  let isUnwatched = true
  for (const text of ['gate 4', 'not gate 2']) {
    await mara.messages.sendTextMessage(text)
    await tom.messages.sendTextMessage(`after ${text}`)
    await tom.loading.followByAsking('g1', () => isUnwatched)
    expect(tom.texts('g1').slice(-2)).toEqual([text, `after ${text}`])
    expect(seen).toHaveBeenCalledTimes(isUnwatched ? 0 : 1)
    isUnwatched = false
  }
  await backend.cause('socket', { action: 'refuse' })
  await until(() => tom.socket.isConnected())
  // The socket is back, and loads what it believes to have missed. Those messages are already
  // there from asking, so each has to stay single and in its place.
  expect(tom.texts('g1').slice(-4)).toEqual(['gate 4', 'after gate 4', 'not gate 2', 'after not gate 2'])
})

it('follows the group on screen, tells when the line is gone, and comes back at once when the app does', async () => {
  const [mara, tom] = [await open('mara', 'g1'), await open('tom', 'g2')]
  const heard = vi.fn<(message: unknown) => void>()
  tom.socket.receive(heard)
  await mara.messages.sendTextMessage('not for g2')
  await tom.open('g1')
  tom.socket.receive(heard)
  await mara.messages.sendTextMessage('for g1')
  await until(() => heard.mock.calls.length)
  // Exactly one call: the message for g1 that was written while tom looked at g2 has not reached
  // him by this way.
  expect(heard.mock.calls).toMatchObject([[{ content: 'for g1' }, 'g1']])

  const status = tom.socket.getConnectionStatus
  // The socket is still connected, yet the status has to say 'offline' as soon as the browser
  // does, and return to 'connected' without a new connection.
  window.dispatchEvent(new window.Event('offline'))
  expect(status()).toBe('offline')
  window.dispatchEvent(new window.Event('online'))
  expect(status()).toBe('connected')
  window.dispatchEvent(new window.Event('offline'))
  await backend.cause('socket', { action: 'drop' })
  await until(() => !tom.socket.isConnected())
  // Now the socket is gone as well, and 'offline' still outranks 'connecting': without a line
  // there is nothing to connect to.
  expect(status()).toBe('offline')
  window.dispatchEvent(new window.Event('online'))
  await until(() => status() === 'connected')

  const pause = holdLongPause()
  await backend.cause('socket', { action: 'refuse' })
  await backend.cause('socket', { action: 'drop' })
  await pause.begun // the quick attempts are over
  // The server would accept again, but the pause is held and would last forever. The status stays
  // 'connecting' until the app's 'resume' event cuts the pause short.
  await backend.cause('socket', { action: 'refuse' })
  expect(status()).toBe('connecting')
  document.dispatchEvent(new window.Event('resume'))
  await until(() => status() === 'connected')
  pause.stop()
})

it('the line over the new messages is where they begin, also in a chat in which the app was closed', async () => {
  const [mara, tom] = [await open('mara', 'g1'), await open('tom', 'g1')]
  await mara.messages.sendTextMessage('new yesterday')
  await until(() => tom.list('g1').at(-1)?.isNewMessage)
  const closed = tom.stored()
  tom.close()
  const again = await openBrowser('tom', closed)
  browsers.push(again)
  await again.open('g1')
  await mara.messages.sendTextMessage('new today')
  await until(() => again.texts('g1').at(-1) === 'new today')
  // The mark on yesterday's message was stored with the list. It has to go when the chat is opened
  // again, or two lines would stand in it.
  expect(again.list('g1').flatMap(({ isNewMessage, content }) => (isNewMessage ? [content] : []))).toEqual([
    'new today',
  ])
})

it('a message counts as read everywhere soon after it came into the chat on screen, not in one behind it', async () => {
  const [mara, tom, lea] = [await open('mara', 'r3'), await open('tom', 'r3'), await open('lea', 'r3')]
  const newTo = (userId: string) => newsOf(backend.tenant(), userId).top('group', 'r3').lists.messageNew?.values.length
  // Tom's is the one browser that says its messages are on screen. Lea has the same chat open
  // behind something else: she receives the message too, but it stays new for her.
  tom.messages.setMessageViewActive()
  await mara.messages.sendTextMessage('Are you there?')
  await until(() => [tom, lea].every(({ texts }) => texts('r3').at(-1) === 'Are you there?'))
  await until(() => newTo('u4') === 0)
  expect(newTo('u3')).toBeGreaterThan(0)
})

it('what came behind another screen isn’t new any more once it was read on another device, and what follows is', async () => {
  // Begins with nothing new, as earlier tests have left messages for this user.
  await readAll('u4')
  const tom = await open('tom', 'g1')
  const { appEvents } = await import('@/shell/events')
  tom.badges.start()
  const write = (content: string) => backend.cause('act', { action: 'message', userId: 'u1', groupId: 'g1', content })
  const newOnes = () => tom.list('g1').flatMap(({ isNewMessage, content }) => (isNewMessage ? [content] : []))
  await write('Read on the phone')
  await until(() => newOnes()[0] === 'Read on the phone')
  await readAll('u4')
  appEvents.send('refresh-badges')
  // The reading happened on the server alone, and this browser learns of it through its badges. As
  // soon as those are at zero the mark has to leave the list.
  await until(() => !tom.groups.getGroupWrapper('g1')!.badges?.messageSum)
  expect(newOnes()).toEqual([])
  await write('Later')
  await until(() => tom.texts('g1').at(-1) === 'Later')
  expect(newOnes()).toEqual(['Later'])

  await readAll('u4')
  appEvents.send('refresh-badges')
  await until(() => !newOnes().length)
  const badgesOf = () => tom.groups.getGroupWrapper('g1')!.badges!
  // Remembered to tell when new badges have arrived. Their sum can't show it, since it stays zero
  // for an important message.
  const shown = badgesOf().lastModifiedDisplay
  const { galleryId } = filesOfGroup(backend.tenant(), 'g1')[0]!
  writeMessage(backend.tenant(), 'g1', { userId: 'u1', content: galleryId, messageType: 'DOCUMENT' })
  await until(() => newOnes().length)
  appEvents.send('refresh-badges')
  await until(() => badgesOf().lastModifiedDisplay !== shown)
  expect(newOnes()).toEqual([galleryId]) // an important message never counts among the messages
})

it('the line stands over an important message with which the new ones begin', async () => {
  const mara = await open('mara', 'r3')
  await mara.messages.sendTextMessage('Seen before')
  // Everything up to here is read for lea, so the important file that follows is where her new
  // messages begin.
  await readAll('u3')
  writeMessage(backend.tenant(), 'r3', { userId: 'u1', content: 'important-file', messageType: 'DOCUMENT' })
  const told = JSON.stringify({ type: 'EVENT_NEW', value: { id: 'e1', name: 'Winter party', lastModifiedBy: 'u1' } })
  addLine(backend.tenant(), 'r3', { userId: 'u1', content: told, messageType: 'TEXT', systemMessage: true })
  await mara.messages.sendTextMessage('Please read that')
  const lea = await open('lea', 'r3')
  lea.badges.start()
  await until(() => lea.groups.getGroupWrapper('r3')!.badges?.messageSum)
  // Called once the badges are there, since they say what is new. The mark belongs on the file,
  // not on the text that comes after it.
  lea.messages.markFirstNewMessage(lea.groups.getGroupWrapper('r3')!, true)
  expect(lea.list('r3').find(({ isNewMessage }) => isNewMessage)?.content).toBe('important-file')
})

it.each([
  [3, 'counted'],
  [120, 'counted'],
  [3, 'not counted yet'],
])(
  'the line is over %i missed messages that are %s, though one that is just written overtakes them',
  async (count, counted) => {
    const tom = await open('tom', 'g1')
    await tom.open('g6')
    const line = { userId: 'u2', content: 'Missed', messageType: 'TEXT' as const, systemMessage: false }
    const missed = Array.from({ length: count }, () => addLine(backend.tenant(), 'g1', line))
    const dates = missed.map(({ creationDate }) => new Date(creationDate).toISOString())
    // In the first case the badges list each missed message. In the other one they hold a moment
    // alone, one millisecond before the first of them, from which the beginning has to be worked
    // out.
    const badges =
      counted === 'counted'
        ? {
            messageNewList: missed.map(({ id }, index) => ({ id, createdAt: dates[index] })),
            lastModifiedDisplay: dates.at(-1),
          }
        : { lastModifiedDisplay: new Date(missed[0]!.creationDate - 1).toISOString() }
    Object.assign(tom.groups.getGroupWrapper('g1')!, { badges })
    tom.messages.setMessageViewActive()
    const answer = await backend.hold('GET /service/message/v1/group/g1/new')
    const opened = tom.open('g1')
    await answer.asked()
    // The socket may not listen yet, so a new 'Just now' is written until one is heard. It reaches
    // the list while the answer with the missed messages is held, and must not get the mark that
    // belongs to the first of those.
    await vi.waitFor(async () => {
      await backend.cause('act', { action: 'message', userId: 'u1', groupId: 'g1', content: 'Just now' })
      expect(tom.texts('g1')).toContain('Just now')
    })
    await answer.release()
    await opened
    await until(() => tom.list('g1').some(({ id }) => id === missed[0]!.id))
    expect(tom.list('g1').find(({ isNewMessage }) => isNewMessage)?.id).toBe(missed[0]!.id)
  },
)

it.each([3, 120])(
  'who comes back finds %i messages that a dead line has lost, none of them counted as seen before',
  async (count) => {
    await readAll('u4')
    const tom = await open('tom', 'g1')
    const write = (content: string) => backend.cause('act', { action: 'message', userId: 'u1', groupId: 'g1', content })
    // Notes the last text in the chat each time it is reported as read. That shows whether the
    // report came before or after the missed messages were there.
    const heldAtResets: (string | undefined)[] = []
    vi.spyOn(tom.badges, 'resetBadgeMessageNew').mockImplementation(
      () => void heldAtResets.push(tom.texts('g1').at(-1)),
    )
    tom.badges.start()
    await vi.waitFor(tom.badges.getLoadingBadgePromise)
    tom.messages.setMessageViewActive()
    await write('Heard')
    await until(() => tom.texts('g1').at(-1) === 'Heard')
    const messageGaps = await import('./messageGaps')
    await until(() => messageGaps.isHeard('g1') && heldAtResets.includes('Heard'))

    // Replaces the listener of the app with one that does nothing. The connection stays up, so no
    // status tells that messages are being lost.
    tom.socket.receive(() => {}) // it still looks connected
    const texts = Array.from({ length: count }, (_, index) => `${count} lost ${index}`)
    for (const text of texts) await write(text)
    heldAtResets.length = 0
    window.dispatchEvent(new window.Event('online'))
    await vi.waitFor(() => expect(tom.texts('g1').slice(-count)).toEqual(texts))
    // A report made while 'Heard' was still the last text would mark messages as read that nobody
    // had on screen. Reports from before the return don't count, as the list was emptied.
    expect(heldAtResets).not.toContain('Heard')

    // With nothing missing the list is left alone: somebody may be reading.
    await until(() => messageGaps.isHeard('g1'))
    const listNew = vi.spyOn(tom.data, 'listNew')
    window.dispatchEvent(new window.Event('online'))
    await until(() => messageGaps.isHeard('g1'))
    // The third argument is the point from which newer messages are asked for. No call with one
    // means that nothing was fetched to fill a gap that doesn't exist.
    expect(listNew.mock.calls.filter(([, , anchor]) => anchor)).toEqual([])
  },
)

it('the line stays over the first missed message when only the last ones are counted at the return', async () => {
  await readAll('u4')
  const tom = await open('tom', 'g1')
  tom.badges.start()
  const missed = ['Missed 1', 'Missed 2', 'Missed 3']
  for (const content of missed) await backend.cause('act', { action: 'message', userId: 'u1', groupId: 'g1', content })
  await vi.waitFor(() => expect(tom.texts('g1').slice(-3)).toEqual(missed))
  const last = { id: tom.list('g1').at(-1)!.id }
  // The badges now know just the last of the three as new. Following them blindly would move the
  // mark from 'Missed 1' to 'Missed 3', past two messages that weren't read.
  Object.assign(tom.groups.getGroupWrapper('g1')!, { badges: { messageNewList: [last], messageSum: 1 } })
  tom.messages.setMessageViewActive()
  window.dispatchEvent(new window.Event('online'))
  const messageGaps = await import('./messageGaps')
  await until(() => messageGaps.isHeard('g1'))
  await vi.waitFor(() => expect(tom.list('g1').find(({ isNewMessage }) => isNewMessage)?.content).toBe('Missed 1'))
})

it('deletes what never left without asking, and what is there on the server too', async () => {
  const mara = await open('mara', 'g1')
  await sendingFails(1, 503) // the user is told, so nothing is sent again
  const failed = await mara.messages.sendTextMessage('unwanted')
  expect(failed.state?.state).toBe('error')
  await mara.messages.deleteMessage('g1', failed)
  expect([find(mara, 'g1', 'unwanted').length, unsent(mara)]).toEqual([0, []])

  await sendingFails(1, 503)
  const again = await mara.messages.sendTextMessage('going out again')
  // The resend has begun when the deletion comes. Whichever is faster, the text may remain neither
  // in the list nor on the server.
  const sending = mara.messages.retrySendMessage(again)
  await mara.messages.deleteMessage('g1', again) // its writer was asked while it still had failed
  await sending
  expect([find(mara, 'g1', 'going out again').length, countOnServer('g1', 'going out again')]).toEqual([0, 0])

  const sent = await mara.messages.sendTextMessage('wrong')
  await backend.cause('fail', { status: 500, match: 'DELETE /service/message' })
  await mara.messages.deleteMessage('g1', sent)
  // A deletion that fails puts the message back with the state it had before, and the user is
  // told. The second try then meets a server that works.
  expect(find(mara, 'g1', 'wrong')).toMatchObject([{ state: { state: 'received_from_websocket' } }])
  expect(mara.told).toHaveBeenCalledWith(expect.any(String), 'Nachricht nicht gelöscht!')
  await mara.messages.deleteMessage('g1', sent)
  expect([find(mara, 'g1', 'wrong').length, countOnServer('g1', 'wrong')]).toEqual([0, 0])

  const gone = await mara.messages.sendTextMessage('gone')
  mara.told.mockClear()
  // A 404 means that the aim is reached: the message leaves the list, and no error is shown.
  await backend.cause('fail', { status: 404, match: 'DELETE /service/message' }) // somebody else was faster
  await mara.messages.deleteMessage('g1', gone)
  expect([find(mara, 'g1', 'gone'), mara.told.mock.calls]).toEqual([[], []])
})

it('a message that seems to wait, though only its answer was lost, is deleted for everybody', async () => {
  const mara = await open('mara', 'g1')
  const { create } = mara.data
  // The message is really created before the error is thrown. The app sees a 503 and keeps it as
  // failed, though the others already have it.
  vi.spyOn(mara.data, 'create').mockImplementation(async (...message) => {
    await create(...message)
    throw Object.assign(new Error('The server ended meanwhile'), { status: 503 })
  })
  const waiting = await mara.messages.sendTextMessage('Oh no', undefined, [], mara.groups.getGroupWrapper('g2'))
  expect([waiting.state?.state, countOnServer('g2', 'Oh no')]).toEqual(['error', 1])
  // Dropping the local line would not be enough: the app can't know whether the message has
  // arrived, so the deletion has to go to the server as well.
  await mara.messages.deleteMessage('g2', waiting)
  expect([find(mara, 'g2', 'Oh no'), unsent(mara), countOnServer('g2', 'Oh no')]).toEqual([[], [], 0])
})

it('whoever has lost the group deletes nothing there, and is told so', async () => {
  const tom = await open('tom', 'g1')
  const { ZvPopupService } = await import('@/ui/modal/ZvPopupService')
  const told = vi.spyOn(ZvPopupService, 'alert').mockResolvedValue(true)
  const sent = await tom.messages.sendTextMessage('still there')
  const others = { userIds: ['u1'], userGroupIds: [] }
  const roles = { readerRestriction: others, authorRestriction: others, ownerRestriction: others }
  const group = backend.tenant().groups.get('g1')!
  const before = { ...group }
  onTestFinished(() => void Object.assign(group, before)) // other tests are in it, too
  // The rights change on the server alone, and tom's browser still believes that he is in the
  // group. The refusal is the first it hears of it.
  Object.assign(group, roles)
  await tom.messages.deleteMessage('g1', sent)
  expect(told).toHaveBeenCalledExactlyOnceWith('This is no longer possible', expect.any(String))
  expect(countOnServer('g1', 'still there')).toBe(1)
})

it('what waits for its files can be deleted, and the group keeps none of them', async () => {
  const mara = await open('mara', 'g1')
  const before = onServer('g1').length
  const names = ['unwanted 1.pdf', 'unwanted 2.pdf']
  const attached = names.map((name) => ({ galleryId: '', keptAs: mara.files.keep(new File(['Rules'], name)) }))
  const left = () =>
    filesOfGroup(backend.tenant(), 'g1').filter((file) => names.includes(file.filename) && !file.markedAsTrash)
  const first = await backend.hold('/multipart')
  const sending = mara.messages.sendTextMessage('unwanted', undefined, attached)
  await first.asked()
  // Set up before the first answer is released, otherwise the second upload could be through
  // before anything holds it.
  const second = await backend.hold('/multipart')
  await first.release()
  await second.asked()
  // Both files are in the group although the second answer is still held. The message is deleted
  // in this state, knowing the id of the first file at most.
  expect(left()).toHaveLength(2)
  const deleting = mara.messages.deleteMessage('g1', find(mara, 'g1', 'unwanted')[0]!)
  await second.release()
  await Promise.all([sending, deleting])
  expect([find(mara, 'g1', 'unwanted').length, unsent(mara), onServer('g1').length]).toEqual([0, [], before])
  // A file that is marked as trash counts as gone. The second one can be removed only after its
  // answer has come, so this may take a moment longer than the deletion.
  await until(() => !left().length)
})

it('shows a stored chat of 10,000 messages at once, page by page, and loads it anew when it is damaged', async () => {
  const mara = await open('mara', 'g1')
  const closed = mara.stored() as { cachedMessagesMap: Record<string, { cachedSubmittedOrReceivedMessages: object[] }> }
  mara.close()
  const entry = closed.cachedMessagesMap.g1!
  const onePage = structuredClone(onServer('g1').slice(-10))
  // The index serves as the date, so these copies lie a few seconds after 1970 and thus before
  // each real message. Their ids exist on no server.
  const copies = (template: object) => (_: unknown, index: number) => ({
    ...template,
    id: `x${index}`,
    creationDate: index,
  })
  entry.cachedSubmittedOrReceivedMessages = [...Array.from({ length: 10_000 }, copies(onePage[0]!)), ...onePage]

  const again = await openBrowser('mara', closed)
  browsers.push(again)
  again.messages.loadAndInitMessages(again.groups.getGroupWrapper('g1'))
  // Read right after the call, without waiting for the server: ten real messages are shown out of
  // the 10,010 that are stored, and the rest is offered as older ones.
  expect(again.list('g1').map(({ id }) => id)).toEqual(onePage.map(({ id }) => id))
  expect(again.messages.areMoreOldMessagesAvailable()).toBe(true)

  await again.open('g1')
  // What was missed may still be on its way, and only one load runs at a time.
  await vi.waitFor(async () => expect(await again.messages.loadMoreMessages()).toBe('success'))
  const ids = again.list('g1').map(({ id }) => id)
  // The page further up comes from the server. Had it been taken from the storage, ids such as
  // 'x9999' would stand here.
  expect(ids).toEqual(
    onServer('g1')
      .slice(-20)
      .map(({ id }) => id),
  )

  const seesNewest = (count: number) =>
    vi.waitFor(async () => {
      await again.messages.loadMissedNewMessagesForActiveGroup() // does nothing while another load runs
      expect(again.list('g1').map(({ id }) => id)).toEqual(
        onServer('g1')
          .slice(-count)
          .map(({ id }) => id),
      )
    })
  const chat = backend.tenant().messages.get('g1')!
  // The third message from the end vanishes without a word. Nineteen of the twenty remain, so the
  // loaded page is kept and one line is taken out.
  chat.delete(onServer('g1').at(-3)!.id) // elsewhere: whoever reads further up stays there
  await seesNewest(19)
  const last = onServer('g1').at(-1)!
  chat.delete(last.id)
  // The last message is taken out and put back, since a map keeps the order of insertion.
  // 'unheard' thereby stands before it: a message that is missing in the middle, though the newest
  // one is known.
  for (const message of [{ ...last, id: 'unheard', creationDate: last.creationDate - 1 }, last])
    chat.set(message.id, message)
  // Adding the missing line to the nineteen would give twenty. Eleven shows that the list was
  // loaded anew, because its end could no longer be relied on.
  await seesNewest(11)
})

it.each(['tells of it at once', 'tells nobody'])(
  'nothing of a deleted message stays with those who have it, when the back end %s',
  async (what) => {
    const [mara, lea] = [await open('mara', 'r3'), await open('lea', 'r3')]
    const tom = await open('tom', 'r3')
    const messageDrafts = await import('../composer/messageDrafts')
    const deletedMessages = await import('./deletedMessages')
    messageDrafts.start()
    const wrong = await mara.messages.sendTextMessage('Not for you')
    await lea.messages.sendTextMessage('What?', wrong)
    await until(() => tom.texts('r3').at(-1) === 'What?')
    // The message is quoted in two places that this browser keeps: in the answer of somebody else
    // and in tom's own draft. Both hold a copy of its words.
    Object.assign(messageDrafts.draftOf('r3'), { messageContent: 'Well', quoteMessage: tom.list('r3').at(-2) })
    messageDrafts.save()
    // Searches everything that the browser has stored, so a copy in a place nobody has thought of
    // is found as well. The check that follows makes sure there was something to remove.
    const isHeld = () => JSON.stringify(tom.stored()).includes('Not for you')
    expect(isHeld()).toBe(true)

    // Makes the browser deaf for the news of the deletion. `look` then has to find out by itself
    // that the message is gone, from the list it is given.
    if (what === 'tells nobody') tom.socket.receive(() => {})
    await mara.messages.deleteMessage('r3', wrong)
    if (what === 'tells nobody') await deletedMessages.look('r3', tom.list('r3'))
    await until(() => !isHeld())
    // The quote keeps its id and loses its words, and the answer around it stays. The unfinished
    // text of the draft is left alone as well.
    expect(tom.list('r3').at(-1)).toMatchObject({ content: 'What?', quote: { id: wrong.id, content: '' } })
    expect(messageDrafts.draftOf('r3')).toMatchObject({ messageContent: 'Well', quoteMessage: { content: '' } })
  },
)

it('a picture leaves the gallery with its message, also with one from before what this reader has loaded', async () => {
  const { data } = await open('mara', 'g1')
  const tom = await openBrowser('tom')
  browsers.push(tom)
  const { GalleryCacheService: gallery } = await import('@/group/gallery/GalleryCacheService')
  gallery.start()
  await tom.open('g1')
  await gallery.refreshGallery(true)
  const { id, content } = onServer('g1').find(({ messageType }) => messageType === 'IMAGE')!
  const isThere = () => gallery.getImagesForActiveGroup()!.some(({ galleryId }) => galleryId === content)
  // Makes sure that the case is the intended one: the picture is in the gallery, but its message
  // isn't in the loaded part of the chat, so the gallery can't find it there.
  expect([isThere(), tom.list('g1').some((message) => message.id === id)]).toEqual([true, false])
  await data.deleteMessage('g1', id)
  await until(() => !isThere())
})

it('finds what was written before many hidden messages, such as the answers to an event', async () => {
  const written = onServer('g2').at(-1)!
  const value = { userId: 'u2', eventId: 'e1', eventName: 'Tour' }
  const content = JSON.stringify({ type: 'EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_YES', value })
  // An answer to an event is stored as a system message but not shown. A page can therefore
  // consist of nothing that a reader would see.
  const answer = () =>
    addLine(backend.tenant(), 'g2', { userId: 'u2', content, messageType: 'TEXT', systemMessage: true })
  const line = { userId: 'u2', content: 'See you', messageType: 'TEXT' as const, systemMessage: false }
  const isShown = (browser: Browser) => browser.list('g2').some(({ id }) => id === written.id)
  for (let count = 0; count < 120; count++) answer()
  // The last written text lies behind 120 hidden ones. Opening the chat has to go on loading until
  // there is something to show, instead of presenting an empty list.
  expect(isShown(await open('tom', 'g2'))).toBe(true)
  const news = Array.from({ length: 20 }, () => addLine(backend.tenant(), 'g2', line))
  const reader = await open('tom', 'g2')
  // Twenty new texts now fill the beginning, so the older one isn't loaded yet. Loading more has
  // to get across the hidden ones, where a page without anything visible must not pass for the
  // end.
  expect(isShown(reader)).toBe(false)
  await vi.waitFor(async () => {
    await reader.messages.loadMoreMessages()
    expect(isShown(reader)).toBe(true)
  })

  // Who has been away finds the first new message, though the answers lie between the new ones and the badges come late.
  for (let count = 0; count < 120; count++) answer()
  news.push(addLine(backend.tenant(), 'g2', line))
  const tom = await openBrowser('tom')
  browsers.push(tom)
  const messageNewList = news.map(({ id, creationDate }) => ({ id, createdAt: new Date(creationDate).toISOString() }))
  // The badges are set when the app waits for them, not before the chat opens. The mark therefore
  // can't be placed from what is known at the start.
  const come = async () => void Object.assign(tom.groups.getGroupWrapper('g2')!, { badges: { messageNewList } })
  vi.spyOn(tom.badges, 'getLoadingBadgePromise').mockImplementation(come)
  await tom.open('g2')
  expect(tom.list('g2').find(({ isNewMessage }) => isNewMessage)?.id).toBe(news[0]!.id)
})

it('a chat shows messages for which the back end writes null where something is missing', async () => {
  // Spread over the line, these replace fields that would otherwise be absent. Code that checks
  // for `undefined` alone would fail on them.
  const missing = { quote: null, documentEmbeddedGalleryIds: null, imageEmbeddedGalleryIds: null } as object
  addLine(backend.tenant(), 'g6', {
    userId: 'u2',
    content: 'Plain',
    messageType: 'TEXT',
    systemMessage: false,
    ...missing,
  })
  const tom = await open('tom', 'g6')
  const { filesOf } = await import('../message/messageFiles')
  expect(tom.texts('g6').at(-1)).toBe('Plain')
  expect(filesOf(tom.list('g6').at(-1)!)).toEqual({ media: [], files: [] })
})

it.each([
  ['has slept', false],
  ['was woken by each push notification', true],
])(
  'who returns to 900 new messages finds the first one, and reads on to the last: the app %s',
  async (_what, isWoken) => {
    const tom = await open('tom', 'g6')
    await tom.open('g1')
    const messageLoading = await import('./messageLoading')
    const skippedMessages = await import('./skippedMessages')
    const line = { userId: 'u2', content: 'Missed', messageType: 'TEXT' as const, systemMessage: false }
    const missed: ReturnType<typeof addLine>[] = []
    // Writes 900 messages in ten batches of 90. An app that was woken loads each batch as it
    // comes, so its list has grown step by step; the one that slept knows none of them.
    while (missed.length < 900) {
      for (let count = 0; count < 90; count++) missed.push(addLine(backend.tenant(), 'g6', line))
      if (!isWoken) continue
      await vi.waitFor(async () => {
        await messageLoading.catchUp('g6')
        expect(tom.list('g6').at(-1)?.id).toBe(missed.at(-1)!.id)
      })
    }
    const messageNewList = missed.map(({ id, creationDate }) => ({
      id,
      createdAt: new Date(creationDate).toISOString(),
    }))
    Object.assign(tom.groups.getGroupWrapper('g6')!, { badges: { messageNewList } })
    await tom.open('g6')
    const entry = () => tom.messages.getCachedMessagesMap().g6!
    // Gives what a reader can scroll through without meeting the gap. The list itself may hold the
    // newest messages as well, with a hole before them.
    const shown = () => skippedMessages.inOnePiece(tom.list('g6'), entry().skipped).map(({ id }) => id)
    await until(() => tom.list('g6').find(({ isNewMessage }) => isNewMessage)?.id === missed[0]!.id)
    expect(shown()).toContain(missed[0]!.id)
    // Proves that the first new message was reached without loading all 900 of them.
    expect(tom.list('g6').length).toBeLessThan(200)

    await vi.waitFor(async () => {
      // Each call brings the piece that follows. The loop ends when all 900 stand there without a
      // gap, once each and in their order.
      await messageLoading.loadNewer('g6')
      expect(shown().slice(-900).join()).toBe(missed.map(({ id }) => id).join())
    })
  },
)

it.each([
  ['removed and added again', 'GROUP_MEMBER_REMOVED'],
  ['deleted and brought back', 'GROUP_TRASHED'],
])('stays in a chat that was lost for a while, unseen: %s', async (text, type) => {
  const tom = await open('tom', 'g3')
  await tom.open('g5')
  // Written while another chat is open, so it is met as history when g3 is loaded. Taken for news
  // of this moment, it would throw the user out of a group to which they belong again.
  const content = JSON.stringify({ type, value: { memberId: 'u4', lastModifiedBy: 'u3' } })
  addLine(backend.tenant(), 'g3', { userId: 'u3', content, messageType: 'TEXT', systemMessage: true })
  addLine(backend.tenant(), 'g3', { userId: 'u3', content: text, messageType: 'TEXT', systemMessage: false })
  await tom.groups.setActiveGroup('g3')
  await until(() => tom.texts('g3').at(-1) === text)
  // The group is still known and its chat has a status, so the old notice has removed neither.
  expect(tom.groups.getGroupWrapper('g3')).toBeDefined()
  expect(tom.messages.getMessagesLoadingStatus()).toBeDefined()
})

it('keeps no messages of a group that has gone, though it was open, and listens to it no longer', async () => {
  const mara = await open('mara', 'g1')
  expect(mara.list('g1').length).toBeGreaterThan(0)
  // The chat that goes is the one on screen. Its messages have to leave the cache, and the socket
  // has to close, as there is no other chat to listen to.
  await mara.groups.trashGroup(mara.groups.getGroupWrapper('g1')!)
  await until(() => !mara.messages.getCachedMessagesMap().g1)
  expect(mara.socket.isConnected()).toBe(false)
})
