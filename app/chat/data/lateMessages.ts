import { h } from 'vue'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { isolated } from '@/shell/languages/isolated'
import { quoted } from '@/shell/languages/quoted'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { singleFlight } from '@/shell/singleFlight'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { beginningInOneLine } from '@/ui/utilities/htmlText'
import { shortName } from '@/ui/utilities/shortened'
import type { CachedMessage } from './CachedMessage'
import * as messageLoading from './messageLoading'
import * as messageStore from './messageStore'
import { heldBackIn, sendWaiting, want } from './orderedSending'
import * as ownMessages from './ownMessages'
import { unsentMessages } from './unsentMessages'

/** In a list of several. */
const LONGEST = 120

interface Late {
  groupId: Id
  message: CachedMessage
}

const chats = () => [...unsentMessages.groups().keys()].filter((groupId) => heldBackIn(groupId).length)
const messagesIn = (groupIds: Id[]): Late[] =>
  groupIds.flatMap((groupId) => heldBackIn(groupId).map((message) => ({ groupId, message })))

const chatsOf = (late: Late[]) => [...new Set(late.map(({ groupId }) => groupId))]

/** The server can have some of them: only its answers were lost. */
async function isReached(groupId: Id) {
  do await messageLoading.upToDate(groupId)
  while (messageLoading.isLoading(groupId)) // a chat that is being opened loads anew
  return messageStore.status(groupId) === 'messages_loaded'
}

async function findReached(groupIds: Id[]) {
  const areReached = await Promise.all(groupIds.map(isReached))
  return groupIds.filter((_, index) => areReached[index])
}

function contentOf({ content, messageType, messageDocumentMetaData, addedDocuments = [] }: CachedMessage) {
  if (messageType === 'VOICE') return t('common.label.voicemessage')
  if (messageType !== 'TEXT') return isolated(messageDocumentMetaData?.filename ?? '')
  const text = beginningInOneLine(content, LONGEST)
  const files = addedDocuments.map(({ isImage, filename }) =>
    isImage ? t('common.label.image') : isolated(filename ?? ''),
  )
  return [...(text ? [quoted(text)] : []), ...files].join(', ')
}

/** To whom it goes, and what. */
function rowOf(groupId: Id, late: Late[]) {
  const name = shortName(GroupCacheService.getGroupWrapper(groupId)?.displayName)
  const messages = late.filter((each) => each.groupId === groupId)
  return h('li', [name, ...messages.map(({ message }) => h('div', contentOf(message)))])
}

/** Closes by itself when nothing is left to decide, as after an answer in another tab. */
async function isWanted(late: Late[]) {
  const rows = () => chatsOf(late).map((groupId) => rowOf(groupId, late))
  const body = () => [t('messages.popup.body.late_messages'), h('ul', { class: 'zv-popup__names' }, rows())]
  const question = ZvPopupService.confirm(t('messages.popup.title.late_messages'), body, t('common.button.send'), {
    cancelText: t('messages.button.do_not_send'),
  })
  let isOpen = true
  void question.then(() => (isOpen = false))
  while (isOpen) {
    await Promise.race([question, unsentMessages.nextChange()])
    if (isOpen && !chats().length) question.close(false)
  }
  return question
}

/** Asks about all that has waited for hours, whatever its chat, once there is a line and somebody to answer. */
const ask = singleFlight(async (isOver) => {
  if (!chats().length || ZvUpdateService.isPaused()) return
  const late = messagesIn(await findReached(chats()))
  if (isOver() || !late.length) return
  const isSent = await isWanted(late)
  if (isOver()) return
  // Meanwhile another tab can have sent or deleted some.
  const left = late.filter(({ groupId, message }) => heldBackIn(groupId).includes(message))
  for (const { message } of left) (isSent ? want : ownMessages.letWait)(message)
  if (isSent) for (const groupId of chatsOf(left)) void sendWaiting(groupId)
})

export const lateMessages = { ask: () => ask.join() }
