import { expect, test, vi, type TestContext } from 'vitest'
import { createApp, h, KeepAlive, nextTick, shallowRef } from 'vue'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { CachedMessage } from '../data/CachedMessage'
import { MessagesWebsocketService } from '../data/MessagesWebsocketService'
import * as messageGaps from '../data/messageGaps'
import * as messageLoading from '../data/messageLoading'
import * as messageMarker from '../data/messageMarker'
import * as messageStore from '../data/messageStore'
import { around, follow, opening, withNewer, withOlder } from './drawnRange'
import { rowsOf } from './rows'
import { useChatScroll } from './useChatScroll'
import { useMessageListController } from './MessageListController'

const list = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, n) => ({ id: `m${from + n}` }) as CachedMessage)
const thousand = list(0, 1000)

test('a chat opens at its end, or a little above its first new message', () => {
  expect(opening(thousand)).toEqual({ from: 980, to: 1000 })
  expect(opening(thousand, 995)).toEqual({ from: 980, to: 1000 })
  expect(opening(thousand, 500)).toEqual({ from: 495, to: 525 })
  expect(opening(list(0, 3))).toEqual({ from: 0, to: 3 })
  const long = thousand.map((message) => ({ ...message, content: 'a'.repeat(100_000) }))
  expect(opening(long)).toEqual({ from: 995, to: 1000 })
  expect(opening(long, 500)).toEqual({ from: 495, to: 501 })
})

test('what is drawn moves with the reader and never grows beyond measure', () => {
  let range = opening(thousand)
  for (let step = 0; step < 50; step++) range = withOlder(range)
  expect(range).toEqual({ from: 0, to: 150 })
  for (let step = 0; step < 50; step++) range = withNewer(range, thousand)
  expect(range).toEqual({ from: 850, to: 1000 })
  expect(around(500, thousand)).toEqual({ from: 470, to: 530 })
})

test.each([
  ['older ones came in front', { from: 0, to: 20 }, list(100, 120), list(86, 120), false, { from: 14, to: 34 }],
  ['a new one came', { from: 0, to: 20 }, list(0, 20), list(0, 21), false, { from: 0, to: 21 }],
  ['a new one came below the reader', { from: 0, to: 150 }, list(0, 200), list(0, 201), false, { from: 0, to: 150 }],
  ['a new one pushes out the oldest', { from: 0, to: 150 }, list(0, 150), list(0, 151), true, { from: 1, to: 151 }],
  [
    'the first one was deleted',
    { from: 5, to: 20 },
    list(0, 20),
    list(0, 20).toSpliced(5, 1),
    false,
    { from: 5, to: 19 },
  ],
  ['the list was cut', { from: 0, to: 30 }, list(0, 30), list(17, 30), true, { from: 0, to: 13 }],
  ['everything was replaced', { from: 0, to: 30 }, list(0, 30), list(500, 600), false, { from: 80, to: 100 }],
])('%s: the same messages stay drawn', (_what, range, before, after, isFollowing, expected) =>
  expect(follow(range, before, after, isFollowing)).toEqual(expected),
)

test('messages stand together by sender and minute', () => {
  const at = (userId: string, seconds: number, more: Partial<CachedMessage> = {}) =>
    ({ id: `${userId}${seconds}`, userId, creationDate: seconds * 1000, ...more }) as CachedMessage
  const rows = rowsOf([
    at('a', 0),
    at('a', 30),
    at('a', 70),
    at('b', 80),
    at('b', 90, { isNewMessage: true }),
    at('b', 95, { systemMessage: true }),
    at('b', 99, { selfSubmitted: true, cmId: '7' }),
  ])
  expect(rows.map(({ isFirst, isLast, showsTime }) => [isFirst, isLast, showsTime].map(Number).join(''))).toEqual([
    '100',
    '001',
    '011',
    '111',
    '111',
    '111',
    '111',
  ])
  expect(rows.at(-1)!.key).toBe('own_7')
})

/** A chat whose sizes the test sets. */
function openScroll(t: TestContext, content = document.createElement('div'), groupId?: string) {
  const sizes = { scrollHeight: 2000, clientHeight: 600, scrollTop: 1400 }
  const box = document.createElement('div')
  for (const name of ['scrollHeight', 'clientHeight', 'scrollTop'] as const)
    Object.defineProperty(box, name, {
      get: () => sizes[name],
      set(value: number) {
        sizes[name] = value
      },
    })
  const isShown = shallowRef(true)
  const moved = vi.fn<(above: number, below: number) => void>()
  let scroll!: ReturnType<typeof useChatScroll>
  const setup = () => {
    if (groupId) useMessageListController(groupId, shallowRef(box), shallowRef(content))
    else scroll = useChatScroll(shallowRef(box), shallowRef(content), moved)
    return () => undefined
  }
  const app = createApp({ render: () => h(KeepAlive, () => (isShown.value ? h({ setup }) : undefined)) })
  app.mount(document.createElement('div'))
  t.onTestFinished(() => app.unmount())
  return { sizes, box, scroll, isShown, moved }
}

test.for([
  ['taps on it, which closes the keyboard', { clientHeight: 644, scrollTop: 1356 }, 1396],
  ['goes up', { clientHeight: 600, scrollTop: 1000 }, 1000],
] as const)('a chat at its end follows new messages, unless somebody leaves it: %s', ([, moved, place], t) => {
  const { sizes, box, scroll } = openScroll(t)
  box.dispatchEvent(new Event('pointerdown'))
  Object.assign(sizes, moved)
  if (moved.clientHeight > 600) scroll.settle() // the browser tells of the new size before it tells of the movement
  scroll.scrolled()
  sizes.scrollHeight += 40
  scroll.settle()
  expect(sizes.scrollTop).toBe(place)
})

test('who opens the rest of a long text at the end of a chat reads on there', (t) => {
  const { sizes, box, scroll } = openScroll(t)
  box.innerHTML = '<div class="zv-message"><span class="articleEnd">show more</span></div>'
  document.body.append(box)
  t.onTestFinished(() => box.remove())
  const more = box.querySelector('.articleEnd')!
  more.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  more.remove()
  sizes.scrollHeight += 5000
  scroll.settle()
  expect(sizes.scrollTop).toBe(1400)
})

test('a slow finger leaves the end of a chat', (t) => {
  const { sizes, scroll } = openScroll(t)
  for (let step = 0; step < 10; step++) {
    sizes.scrollTop -= 1
    scroll.scrolled()
  }
  sizes.scrollHeight += 40
  scroll.settle()
  expect(sizes.scrollTop).toBe(1390)
})

test.for([
  ['all in sight: the last one stays', 1500, 1700],
  ['more than a screen: the first one stays', 1000, 992],
] as const)('a keyboard opens over new messages, %s', ([, top, place], t) => {
  const content = document.createElement('div')
  content.innerHTML = '<hr id="first-new-message">'
  content.firstElementChild!.getBoundingClientRect = () => new DOMRect(0, top)
  const { sizes, scroll } = openScroll(t, content)
  scroll.hold.value = 'new'
  scroll.settle()
  sizes.clientHeight = 300
  scroll.settle()
  expect(sizes.scrollTop).toBe(place)
})

test('who touches a chat while missed messages come still finds the first of them', (t) => {
  const content = document.createElement('div')
  content.innerHTML = '<hr id="first-new-message">'
  content.firstElementChild!.getBoundingClientRect = () => new DOMRect(0, 700)
  const { sizes, box, scroll } = openScroll(t, content)
  box.dispatchEvent(new Event('pointerdown'))
  scroll.hold.value = 'new'
  Object.assign(sizes, { scrollHeight: 1000, scrollTop: 400 }) // their texts aren't drawn yet
  scroll.settle()
  sizes.scrollHeight = 3000
  scroll.settle()
  expect(sizes.scrollTop).toBe(692)
})

test('a chat that comes onto the page tells its place, so that what is missing loads', async (t) => {
  const { isShown, moved } = openScroll(t)
  await vi.waitFor(() => expect(moved).toHaveBeenCalledExactlyOnceWith(1400, 0))
  isShown.value = false
  await nextTick()
  isShown.value = true
  await vi.waitFor(() => expect(moved).toHaveBeenCalledTimes(2))
})

test.for<[string, number]>([
  ['reads', 600],
  ['begins to answer', 300],
])('what comes late over a slow line leaves the view at the first new message, also of who %s', async ([, room], t) => {
  vi.spyOn(messageMarker, 'isViewActive').mockReturnValue(true)
  vi.spyOn(messageLoading, 'isLoading').mockReturnValue(true)
  vi.useFakeTimers({ toFake: ['Date'] })
  t.onTestFinished(() => void vi.useRealTimers())
  messageStore.setList('g1', list(0, 10))
  messageStore.ensureEntry('g1').firstNewMessage = list(9, 10)[0]
  const content = document.createElement('div')
  content.innerHTML = '<hr id="first-new-message">'
  content.firstElementChild!.getBoundingClientRect = () => new DOMRect(0, 1500)
  const { sizes } = openScroll(t, content, 'g1')
  expect(sizes.scrollTop).toBe(1400) // the end, with the line in sight

  vi.setSystemTime(Date.now() + 5000)
  sizes.clientHeight = room
  for (const [count, height, place] of [
    [10, 2000, 2000 - room], // the last one stays in sight over a keyboard
    [11, 2040, 2040 - room],
    [60, 5000, 1492],
  ] as const) {
    sizes.scrollHeight = height
    messageStore.setList('g1', list(0, count))
    await nextTick()
    expect(sizes.scrollTop).toBe(place)
  }
})

/** A chat that has been open for a while, with a mark on its sixth message. Each message is 100 pixels high. */
async function openMarked(t: TestContext, count: number) {
  const line = shallowRef(true)
  vi.spyOn(messageLoading, 'isLoading').mockReturnValue(false)
  vi.spyOn(MessagesWebsocketService, 'isConnected').mockImplementation(() => line.value)
  vi.spyOn(messageMarker, 'isViewActive').mockReturnValue(true)
  vi.useFakeTimers({ toFake: ['Date'] })
  t.onTestFinished(() => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  })
  const messages = list(0, 60).map((message, n) => Object.assign(message, { userId: 'u1', creationDate: n }))
  const marked = () => messageStore.entry('g1')!.firstNewMessage
  messageStore.setList('g1', messages.slice(0, count))
  messageMarker.mark('g1', messages[5])
  const content = document.createElement('div')
  const rule = Object.assign(document.createElement('hr'), {
    getBoundingClientRect: () => new DOMRect(0, marked()!.creationDate * 100),
  })
  content.querySelector = () => (marked() ? rule : null)
  const { sizes, box } = openScroll(t, content, 'g1')
  async function grow(to: number, from = 0) {
    sizes.scrollHeight = to * 100
    messageStore.setList('g1', messages.slice(from, to))
    await nextTick()
  }
  await grow(count)
  vi.setSystemTime(Date.now() + 5000)
  return { sizes, box, content, line, messages, marked, grow }
}

test.for([
  ['looks on follows them', true, false, 'm5', 5400],
  ['has lost the line finds the first one', false, false, 'm11', 1092],
  ['has left the app finds the first one', true, true, 'm11', 1092],
] as const)('many messages after the marked ones were read: who %s', async ([, hasLine, isPaused, id, place], t) => {
  const { sizes, line, marked, grow } = await openMarked(t, 10)
  await grow(11)
  line.value = hasLine
  vi.spyOn(ZvUpdateService, 'isPaused').mockReturnValue(isPaused)
  await nextTick()
  await grow(60)
  expect([marked()?.id, sizes.scrollTop]).toEqual([id, place])
})

test('who looks at the end of a chat follows many new messages that come together', async (t) => {
  const { sizes, messages, grow } = await openMarked(t, 10)
  await grow(11)
  messageMarker.forget('g1')
  await nextTick()
  const grown = grow(60)
  messageMarker.mark('g1', messages[12])
  await grown
  expect(sizes.scrollTop).toBe(5400)
})

test('the mark of a deleted message goes over to the next one, and leaves whoever has read on where they are', async (t) => {
  const { sizes, messages, marked, grow } = await openMarked(t, 10)
  await grow(60)
  messageStore.setList('g1', messages.toSpliced(5, 1))
  messageMarker.mark('g1')
  await nextTick()
  expect([marked()?.id, sizes.scrollTop]).toEqual(['m6', 5400])
})

test('what a line has lost that still looks connected gets the mark', async (t) => {
  const { sizes, marked, grow } = await openMarked(t, 10)
  await grow(11)
  messageGaps.open('g1')
  t.onTestFinished(() => messageGaps.close('g1', messageGaps.of('g1')))
  await nextTick()
  await grow(60)
  expect([marked()?.id, sizes.scrollTop]).toEqual(['m11', 1092])
})

test('what comes into an empty chat that nobody looks at gets the mark', async (t) => {
  const { marked, grow } = await openMarked(t, 0)
  vi.spyOn(ZvUpdateService, 'isPaused').mockReturnValue(true)
  await grow(1)
  expect(marked()?.id).toBe('m0')
})

test('who reads older messages while the list begins anew finds the first missed one', async (t) => {
  const { sizes, box, content, line, marked, grow } = await openMarked(t, 10)
  content.innerHTML = '<p class="zv-message" id="message_id_m1"></p>'
  content.firstElementChild!.getBoundingClientRect = () => new DOMRect(0, 0, 0, 100)
  box.dispatchEvent(new Event('pointerdown'))
  sizes.scrollTop = 100
  await grow(11)
  line.value = false
  await nextTick()
  await grow(60, 4)
  expect([marked()?.id, sizes.scrollTop]).toEqual(['m11', 1092])
})

test.for([
  ['goes', undefined],
  ['moves on', 18],
] as const)('new messages that are still to be read stay in sight when their mark %s', async ([, next], t) => {
  const { sizes, messages, grow } = await openMarked(t, 20)
  messageMarker.forget('g1')
  messageMarker.mark('g1', next && messages[next])
  await nextTick()
  await grow(21)
  expect(sizes.scrollTop).toBe(492)
})
