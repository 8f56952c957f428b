import { computed, nextTick, onMounted, shallowRef, toRaw, watch, type ShallowRef } from 'vue'
import type { Id } from '@/shell/records'
import { useRefreshWhileShown } from '@/shell/update/refreshWhileShown'
import { isPrinting } from '@/ui/utilities/printing'
import { loadForPaper } from '@/ui/utilities/printPage'
import { LOOK_FOR_DELETED } from '@/group/data/findDeleted'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { CachedMessage } from '../data/CachedMessage'
import { MessagesCacheService } from '../data/MessagesCacheService'
import * as messageDrafts from '../composer/messageDrafts'
import * as deletedMessages from '../data/deletedMessages'
import { isHeard, useCutOff } from '../data/messageGaps'
import * as messageLoading from '../data/messageLoading'
import * as messageMarker from '../data/messageMarker'
import { readingPlaces } from '../data/readingPlaces'
import { MessagesWebsocketService } from '../data/MessagesWebsocketService'
import * as messageStore from '../data/messageStore'
import { live } from '../data/messageStore'
import * as skippedMessages from '../data/skippedMessages'
import { soughtMessage } from '../data/soughtMessage'
import { around, follow, opening, withNewer, withOlder } from './drawnRange'
import { rowsOf } from './rows'
import { useChatScroll } from './useChatScroll'
import { useReadingPlace } from './useReadingPlace'

/** So near to an end of what is drawn, in pixels, more is drawn; then more is loaded. */
const DRAW = 1200
const LOAD = 800
/** What comes so soon after the opening belongs to it, in milliseconds. */
const OPENS = 1000

type Box = Readonly<ShallowRef<HTMLElement | null>>

/** The messages of one group from its opening on, with their place on the screen. */
export function useMessageListController(groupId: Id, box: Box, content: Box) {
  const entry = () => MessagesCacheService.getCachedMessagesMap()[groupId]
  const read = (): readonly CachedMessage[] =>
    skippedMessages.inOnePiece(toRaw(entry()?.cachedSubmittedOrReceivedMessages) ?? [], entry()?.skipped)
  const hasNewer = () => Boolean(entry()?.skipped)
  const newId = () => entry()?.firstNewMessage?.id
  const placeOf = (id?: Id) => list.value.findIndex((message) => message.id === id)

  const list = shallowRef(read())
  const range = shallowRef(openingRange())
  const drawn = computed(() => (isPrinting.value ? list.value : list.value.slice(range.value.from, range.value.to)))
  const rows = computed(() => rowsOf(drawn.value.map(live)))
  const isLoadingOlder = shallowRef(false)
  const openedAt = Date.now()

  const isLoadingNewer = shallowRef(false)
  const scroll = useChatScroll(box, content, fill, hasNewer, () => isOpening())
  const { hold, isAtBottom } = scroll
  if (newId()) hold.value = 'new'

  /** Nobody looks at the chat: the page sleeps, or another tab of the group is in front. */
  const isUnwatched = () => ZvUpdateService.isPaused() || !messageMarker.isViewActive()

  function messagesOf(elements: readonly Element[]) {
    const elementIds = new Set(elements.map(({ id }) => id))
    return drawn.value.filter(({ id }) => elementIds.has(`message_id_${id}`))
  }

  const reading = useReadingPlace(groupId, {
    inSight() {
      const end = box.value!.getBoundingClientRect().bottom + 1
      return messagesOf(scroll.inSight().filter((each) => each.getBoundingClientRect().bottom <= end))
    },
    isUnwatched,
    leadsOn: () => Boolean(soughtMessage.of(groupId)) || (!isHeard(groupId) && (hold.value === 'new' || isOpening())),
  })

  function openingRange() {
    const marked = placeOf(newId())
    return opening(list.value, marked < 0 ? undefined : marked)
  }

  /** At the start of the app it takes a while until what has come since the last visit is asked for. */
  let isCaughtUp = isHeard(groupId)
  watch(
    () => isHeard(groupId),
    () => (isCaughtUp = true),
    { flush: 'post', once: true },
  )
  const hasJustOpened = () => !isCaughtUp || Date.now() - openedAt < OPENS
  const isOpening = () => hasJustOpened() || messageLoading.isLoading(groupId) // on a slow line that takes longer

  const isCutOff = useCutOff(groupId, isOpening)
  /** The first new message, when it has come with the last change of the list. */
  let cameNew: Id | undefined
  let begin = messageMarker.beginOf(groupId)

  /** Some networks let calls through, but no line for the chats. */
  function followByAsking() {
    if (hold.value === 'new' && !isUnwatched()) scroll.release() // the new messages of the last time were looked at
    void messageLoading.followByAsking(groupId, isUnwatched)
  }

  useRefreshWhileShown(
    `messages/${groupId}`,
    () => {
      const inSight = messagesOf(scroll.inSight())
      const { quoteMessage } = messageDrafts.draftOf(groupId)
      if (!MessagesWebsocketService.isConnected()) followByAsking()
      return deletedMessages.look(groupId, quoteMessage ? [...inSight, quoteMessage] : inSight)
    },
    LOOK_FOR_DELETED,
  )

  /** The list begins anew below what the user reads, though its last messages may have stayed. */
  function beginsBelowSight([oldest]: readonly CachedMessage[], before: readonly CachedMessage[]) {
    const elementId = scroll.inSight()[0]?.id
    const inSight = before.find(({ id }) => `message_id_${id}` === elementId)
    return inSight && oldest && inSight.creationDate < oldest.creationDate
  }

  watch(read, (now, before) => {
    if (isCutOff() && beginsBelowSight(now, before)) hold.value ??= 'bottom'
    if (isCutOff() || (isUnwatched() && !isOpening()))
      messageMarker.moveToMissed(groupId, now, before, { isReadPast: hold.value === 'bottom' })
    // Who looks at the new messages follows the chat from now on.
    else if (hold.value === 'new' && !isOpening()) scroll.release()
    list.value = now
    cameNew = before.some(({ id }) => id === newId()) ? undefined : newId()
    // So much was missed that the reader's place has gone.
    const isLost = !before.slice(range.value.from, range.value.to).some(({ id }) => placeOf(id) >= 0)
    if (isLost) hold.value ??= hasNewer() ? 'new' : 'bottom'
    const followed =
      isLost && hold.value === 'new' ? openingRange() : follow(range.value, before, now, hold.value === 'bottom')
    // The topmost message loses its day when older ones come. These are drawn together with that: at the very top the
    // view couldn't make up for it.
    const areOlderDue = !hold.value && !range.value.from && followed.from > 0 && (box.value?.scrollTop ?? DRAW) < DRAW
    range.value = areOlderDue ? withOlder(followed) : followed
  })
  watch(newId, (id, before) => {
    // The mark of a deleted message has gone to the next one: the view stays.
    const isPassedOn = before && begin === messageMarker.beginOf(groupId)
    begin = messageMarker.beginOf(groupId)
    // The mark goes, or moves on, when the user comes back to the app. What is still to be read below it isn't skipped
    // then.
    const isPassed = placeOf(before) >= 0 && (!id || placeOf(id) > placeOf(before))
    const isLeftBelow = reading.returnsBelow()
    if (hold.value === 'new' && (isPassed || isLeftBelow) && !isOpening()) scroll.release()
    // Who wasn't looking, or had no line, finds the first new message. One that has just come is seen at the bottom, with
    // all that came together with it.
    const hasJustCome = id === cameNew && !messageLoading.isLoading(groupId)
    const isFurtherUp = !hasJustCome && placeOf(id) < list.value.length - 1
    const isMissed = hasJustOpened() || isUnwatched() || isCutOff() || isFurtherUp
    if (!id || isPassedOn || isLeftBelow || !hold.value || !isMissed) return
    reading.jump()
    hold.value = 'new'
    range.value = openingRange()
  })
  watch(rows, update, { flush: 'post' })
  watch(MessagesCacheService.getMessagesLoadingStatus, update, { flush: 'post' })

  function update() {
    scroll.settle()
    setTimeout(scroll.tell) // what is in sight comes first
  }

  /** Draws and loads more before the user gets there. */
  function fill(above: number, below: number) {
    reading.look()
    if (above < DRAW && range.value.from > 0) range.value = withOlder(range.value)
    else if (below < DRAW && range.value.to < list.value.length) range.value = withNewer(range.value, list.value)
    else {
      if (above < LOAD) void loadMoreMessages()
      if (below < LOAD) void loadNewerMessages()
    }
  }

  async function loadNewerMessages() {
    if (isLoadingNewer.value || !hasNewer()) return false
    isLoadingNewer.value = true
    const hasLoaded = await messageLoading.loadNewer(groupId)
    isLoadingNewer.value = false
    if (hasLoaded) update() // all of the page can be hidden
    return hasLoaded
  }

  async function loadMoreMessages() {
    if (isLoadingOlder.value || !MessagesCacheService.areMoreOldMessagesAvailable()) return false
    isLoadingOlder.value = true
    // The load is refused while the newest messages load; a failure is logged. The next movement tries again.
    const result = await MessagesCacheService.loadMoreMessages().catch(() => undefined)
    await nextTick()
    isLoadingOlder.value = false
    if (result === 'success') update()
    return result === 'success'
  }

  async function loadWhole() {
    while ((await loadMoreMessages()) || (await loadNewerMessages()));
  }
  onMounted(() => box.value && loadForPaper(box.value, loadWhole))

  /** Goes back to where the reader has stopped, as whoever opens the chat does. */
  async function goToNew() {
    reading.jump()
    const place = readingPlaces.of(groupId)
    const isHeld = () => {
      const [dates, date] = [read().map(({ creationDate }) => creationDate), Date.parse(place?.createdAt ?? '')]
      return !place || (date >= dates[0]! && date <= dates.at(-1)!)
    }
    if (!isHeld()) skippedMessages.giveUp(groupId)
    if (place && !isHeld()) await messageLoading.loadAround(groupId, place.id)
    messageMarker.goBack(groupId)
    await nextTick() // the view is let go when the mark moves on
    range.value = openingRange()
    await nextTick()
    hold.value = undefined
    scroll.settle()
    hold.value = 'new'
    scroll.settle()
  }

  /** Goes to the newest message for good: nobody wants what is passed over. On the way lies where the reader has stopped. */
  function goToNewest() {
    if (messageMarker.isBelow(groupId, messagesOf(scroll.inSight()))) return goToNew()
    messageMarker.readOn(groupId, messageStore.listOf(groupId))
    return scrollToBottom()
  }

  /** Jumps to the newest message: what is drawn or loaded meanwhile would stop a smooth movement halfway. */
  async function scrollToBottom() {
    reading.jump()
    skippedMessages.giveUp(groupId)
    await nextTick()
    hold.value = undefined
    if (range.value.to < list.value.length) range.value = opening(list.value)
    await nextTick()
    scroll.settle() // a list that still rolls has moved meanwhile
    hold.value = 'bottom'
    scroll.settle()
  }

  /** Brings a message into the middle; false when it isn't held. */
  async function show(id: Id, behavior?: ScrollBehavior) {
    const place = placeOf(id)
    if (place < 0) return false
    reading.jump()
    hold.value = undefined
    const isDrawn = place >= range.value.from && place < range.value.to
    if (!isDrawn) range.value = around(place, list.value)
    await nextTick()
    scroll.settle() // the end lies where it now is: the way to the message is no way there
    const element = document.getElementById(`message_id_${id}`)
    element?.scrollIntoView({ block: 'center', behavior: behavior ?? (isDrawn ? 'smooth' : 'instant') })
    return true
  }

  /** The same for any message of the chat, at once where the chat has just been opened; false when it has gone. */
  async function reach(id: Id) {
    if (placeOf(id) < 0 && (await messageLoading.loadAround(groupId, id))) await nextTick()
    return show(id, 'instant')
  }

  return {
    list,
    rows,
    /** Older messages are known, or can be loaded. */
    hasOlder: () => range.value.from > 0 || MessagesCacheService.areMoreOldMessagesAvailable(),
    isAtBottom,
    isLoadingOlder,
    hasNewer,
    isLoadingNewer,
    loadNewerMessages,
    scrolled: scroll.scrolled,
    loadMoreMessages,
    scrollToBottom,
    hasPassedNew: reading.hasPassed,
    goToNew,
    goToNewest,
    show,
    reach,
  }
}
