import { GroupCacheService } from '@/group/data/GroupCacheService'
import { appEvents } from '@/shell/events'
import { quoted } from '@/shell/languages/quoted'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { watchSession } from '@/shell/session/sameSession'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { isSwitchedOff } from '@/tenant/inUse'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { shortened } from '@/ui/utilities/shortened'
import { ZvUtilsService } from '@/ui/utilities/ZvUtilsService'
import { unsentMessages } from '../data/unsentMessages'
import { plainTextOf } from './draftText'
import { messageDrafts, type MessageDraft } from './messageDrafts'
import { returnToDraft } from './returnToDraft'

type LostGroup = NonNullable<MessageDraft['goneGroup']>

/** More than a popup shows without scrolling. */
const LONGEST = 300

/** The groups whose words are being shown. */
const shown = new Set<Id>()

/** Whether the organisation has switched such groups off: they are there again with the switch, and so are the words. */
async function isOff({ rapid }: LostGroup) {
  await TenantConfigurationService.refreshTenantProperties().catch(() => undefined) // has been logged
  return isSwitchedOff(rapid ? 'rapidGroups' : 'groups')
}

/**
 * Gives back what somebody was writing in a group that is gone for them, or couldn't send there: no screen shows it any more.
 * Files alone wait, in case the group comes back.
 */
async function giveBack({ id, rapid }: LostGroup) {
  const draft = messageDrafts.draftOf(id)
  const hasLeft = watchSession()
  const isLost = () => !GroupCacheService.existsCachedGroup(id) && !hasLeft()
  if (!isLost() || !(messageDrafts.isWritten(id) || unsentMessages.of(id).length)) return
  draft.goneGroup = { id, rapid }
  messageDrafts.save()
  if ((await isOff({ id, rapid })) || !isLost() || shown.has(id)) return
  returnToDraft(id)
  const text = plainTextOf(draft.messageContent).trim()
  if (!text) return
  shown.add(id)
  await ZvPopupService.show(t('messages.popup.title.lost_draft'), quoted(shortened(text, LONGEST)), {
    buttons: [
      { text: t('common.button.close') },
      { text: t('messages.asbutton.copy_text'), isMain: true, onTap: () => ZvUtilsService.copyTextToClipboard(text) },
    ],
  })
  shown.delete(id)
  if (isLost()) messageDrafts.drop(id) // they have seen it
}

/** Looks after words that nobody had seen when the app or the session ended. Their group can be there again. */
async function lookAgain() {
  for (const draft of messageDrafts.all()) {
    const { goneGroup } = draft
    if (!goneGroup) continue
    if (await GroupCacheService.getOrLoadGroupWrapper(goneGroup.id)) draft.goneGroup = undefined
    else void giveBack(goneGroup)
  }
}
const look = () => lookAgain().catch(() => undefined) // the load has told; the next start looks again

export const lostDrafts = {
  start() {
    for (const group of GroupCacheService.goneGroups()) void giveBack(group)
    appEvents.on('group:clearcache', ({ gone }) => void (gone && giveBack(gone)))
    ZvUpdateService.afterStartup('lost-drafts', look)
    ZvUpdateService.onSignInAndSignOut('lost-drafts', look)
  },
}
