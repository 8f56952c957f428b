import { watch } from 'vue'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { appEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { watchSession } from '@/shell/session/sameSession'
import { isSwitchedOff } from '@/tenant/inUse'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { giveBackText } from '@/ui/modal/giveBackText'
import { unsentMessages } from '../data/unsentMessages'
import { plainTextOf } from './draftText'
import * as messageDrafts from './messageDrafts'

/** The groups whose words are being looked after. */
const underWay = new Set<Id>()

/** Whether the user still has a group, perhaps hidden, or will have it again: the organisation can switch groups off and on. */
async function isThere(id: Id, rapid?: boolean) {
  await TenantConfigurationService.refreshTenantProperties() // first: a group of a kind that seems to be off isn't found
  return isSwitchedOff(rapid ? 'rapidGroups' : 'groups') || (await GroupCacheService.getOrLoadGroupWrapper(id))
}

const unsentTexts = (id: Id) => unsentMessages.of(id).filter(({ messageType }) => messageType === 'TEXT')

/** Makes what was never sent in a chat a part of its draft again: no screen shows these messages once the chat is gone. */
function returnToDraft(id: Id, rapid?: boolean) {
  const messages = unsentTexts(id)
  if (!messages.length) return
  const draft = messageDrafts.draftOf(id)
  draft.rapid = Boolean(rapid)
  const texts = [...messages.map(({ content }) => content), draft.messageContent]
  draft.messageContent = texts.filter(Boolean).join('<br>')
  draft.addedDocuments.unshift(...messages.flatMap(({ addedDocuments = [] }) => addedDocuments))
  messageDrafts.save()
  messages.forEach(unsentMessages.remove)
}

const textOf = (id: Id) => plainTextOf(messageDrafts.draftOf(id).messageContent).trim()

/**
 * Gives back what somebody was writing in a group that is gone for them, or couldn't send there: no screen shows it any more.
 * Files alone wait, in case the group comes back.
 */
async function giveBack(id: Id, rapid?: boolean) {
  // `isThere` loads the groups of somebody who has none left, and each load looks for lost drafts again.
  if (underWay.has(id) || !(textOf(id) || unsentTexts(id).length)) return
  underWay.add(id)
  try {
    const hasLeft = watchSession()
    if ((await isThere(id, rapid)) || hasLeft()) return
    returnToDraft(id, rapid)
    const text = textOf(id)
    if (!text) return
    await giveBackText(t('messages.popup.title.lost_draft'), text)
    if (!GroupCacheService.existsCachedGroup(id) && !hasLeft()) messageDrafts.drop(id) // they have seen it
  } finally {
    underWay.delete(id)
  }
}

const areGroupsLoaded = () => GroupCacheService.getGroupsMetaData().groupsLoadingState === 'groups_loaded'

function look() {
  if (!areGroupsLoaded()) return
  for (const [id, rapid] of new Map([...unsentMessages.groups(), ...messageDrafts.groups()]))
    // A failure has been logged, and the next load looks again.
    if (!GroupCacheService.existsCachedGroup(id)) void giveBack(id, rapid).catch(() => undefined)
}

export const lostDrafts = {
  start() {
    appEvents.on('group:clearcache', look)
    // Groups can have gone while the app was closed, or nobody was signed in.
    watch(areGroupsLoaded, look, { immediate: true })
  },
}
