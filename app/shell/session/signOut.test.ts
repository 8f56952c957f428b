/*
 * These tests drive the real UserService through its sign-outs and check what is left in zvStorage
 * and which events were sent. The router is mocked, so no start screen opens and the tests call
 * userSignOutCompleted() themselves, as the last step of a sign-out. Sign-in, storage and pending
 * sign-out are module state shared by the tests, so each one depends on that call having ended the
 * sign-out before it.
 */
import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { ENV } from '../config'
import { appEvents, rootEvents } from '../events'
import { FailedResponse } from '../http/FailedResponse'
import { ZvLanguageService } from '../languages/ZvLanguageService'
import { zvRemoteLogger } from '../remoteLogger'
import { router } from '../router'
import { LAST_HERE, SWITCH_TOKENS } from '../storage/keys'
import { ZvNonvolatileStorage } from '../storage/ZvNonvolatileStorage'
import { zvStorage } from '../storage/zvStorage'
import { authToken } from './testToken'
import { tokenAuthInterceptor } from './tokenAuthInterceptor'
import { UserService } from './UserService'
import { writtenWords } from './writtenWords'

vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
vi.spyOn(router, 'push').mockResolvedValue(undefined)
const events = vi.spyOn(appEvents, 'send')
const tell = vi.spyOn(rootEvents, 'send')
const listen = vi.spyOn(ZvNonvolatileStorage, 'onTokenChangedElsewhere')
UserService.start()
/**
 * start() hands its listener to the storage; calling it here plays the part of another tab. It
 * must be picked up now, because clearAllMocks() empties the recorded calls before each test.
 */
const [tokenChangedElsewhere] = listen.mock.lastCall!

const leave = () => UserService.signOut()
const pause = () => UserService.signOut('paused')
const refuse = () =>
  tokenAuthInterceptor.responseError(
    new FailedResponse(401, { method: 'GET', url: `${ENV.baseurl}/service/x`, headers: {} }),
  )
/**
 * The part after the dot, "b", is a single character, which base64 can't decode. store() reads the
 * token before it saves it, so the session ends by leave('expired') and the error still reaches
 * the caller.
 */
const damageToken = () => expect(() => UserService.store('a.b')).toThrow('Cannot decode')

beforeEach(() => {
  // While a sign-out is pending, signIn() returns without doing anything, and the next test would
  // run with nobody signed in.
  UserService.userSignOutCompleted()
  vi.clearAllMocks()
})

/**
 * In the order of the keys of `found` below: toEqual() compares the lists by position, so each row
 * has to keep to it.
 */
const ALL = ['words', 'place', 'other sessions', 'told']

it.each([
  ['the user leaves', [leave], [], true],
  ['the user wants to go on later', [pause], ['words', 'place'], true],
  ['the server refuses', [refuse], ALL, false],
  ['the token is damaged', [damageToken], ALL, false],
  ['another tab signs out', [() => tokenChangedElsewhere(undefined)], ['words', 'place', 'told'], false],
  ['another organisation follows', [() => UserService.signOutAndStay()], ['words'], false],
  ['the server refuses whoever is leaving', [leave, refuse], [], true],
  ['the token is damaged when the user leaves', [leave, damageToken], [], true],
  ['the user leaves when the server refuses', [refuse, leave], [], true],
  ['the server refuses who wants to go on later', [refuse, pause, refuse], ['words', 'place'], true],
  ['somebody else signs in', [() => UserService.accept(authToken({ id: 'u2' }))], ['words'], false],
])('%s: what waits for the next sign-in, and whether the company is told', async (_, steps, kept, tellsCompany) => {
  // With a callback signOut() records the pending way and leaves only after the promise, so a
  // second step can still meet it. For [leave, damageToken] the way is 'left' when
  // leave('expired') runs, so 'left' counts and nothing is kept.
  UserService.doBeforeSignOut(() => Promise.resolve())
  UserService.signIn(authToken({ id: 'u1' }))
  UserService.markAsOutboundAuthenticationUser()
  zvStorage.set('newMessage/g1', 'Half a sentence')
  zvStorage.set(SWITCH_TOKENS, [{ tenantKey: 'yard' }])
  zvStorage.set(LAST_HERE, 0)
  for (const step of steps) void step()
  await flushPromises()

  // Holds for the row with u2 as well: accept() is still waiting for userSignOutCompleted() and
  // hasn't signed u2 in.
  expect(UserService.signedIn()).toBe(false)
  const [, place] = tell.mock.calls.find(([name]) => name === 'user:session-ended') ?? []
  const found = {
    words: 'newMessage/g1' in zvStorage.p && zvStorage.p[LAST_HERE], // from now on they wait for a month
    place,
    'other sessions': SWITCH_TOKENS in zvStorage.p,
    told: place && !(place as { isExpected: boolean }).isExpected,
  }
  expect(Object.keys(found).filter((name) => found[name as keyof typeof found])).toEqual(kept)
  const companyIsTold = events.mock.calls.some(([name]) => name === 'outbound-authentication-user:sign-out')
  expect(companyIsTold).toBe(tellsCompany)
})

// A draft counts as a loss for its text or its recording; a quote with empty text and no documents
// doesn't.
it.each([
  ['a message that waits', { 'unsentMessages/g1/7': { groupId: 'g1' } }, ['messages']],
  [
    'a message in another organisation',
    { 'written/yard/u9/unsentMessages/g1/7': { groupId: 'g1' }, otherOwners: ['written/yard/u9/'] },
    ['messages'],
  ],
  [
    'a draft and a form',
    { 'newMessage/g1': { messageContent: 'Half' }, 'writtenForm/f': { edited: {} } },
    ['drafts', 'changes'],
  ],
  ['a recording', { 'newMessage/g1': { messageContent: '', recording: { keptAs: '1' } } }, ['drafts']],
  [
    'a quote alone',
    { 'newMessage/g1': { messageContent: '', addedDocuments: [], quoteMessage: { id: 'm1' }, cmId: '7' } },
    [],
  ],
])('whoever leaves is told of %s, also before the chat has started', (_, written, losses) => {
  expect(writtenWords.losses()).toEqual([])
  for (const [key, value] of Object.entries(written)) zvStorage.set(key, value)
  expect(writtenWords.losses()).toEqual(losses)
  // The next row begins by expecting no losses.
  writtenWords.forget()
})

it.each([
  ['a user who has left', leave, 'en'],
  ['a user who comes back', pause, 'de'],
])('after %s the start page is in the language of whoever is expected', async (_, end, expected) => {
  vi.spyOn(navigator, 'language', 'get').mockReturnValue('en-GB')
  UserService.signIn(authToken({ id: 'u1' }))
  await ZvLanguageService.setLanguage('de')
  void end()
  await flushPromises()
  expect(ZvLanguageService.getLanguage()).toBe('de') // until the user's screens have gone
  UserService.userSignOutCompleted()
  // userSignOutCompleted() doesn't wait for the change of language, which it starts only after
  // 'left'; after 'paused' "de" stays.
  await flushPromises()
  expect(ZvLanguageService.getLanguage()).toBe(expected)
})
