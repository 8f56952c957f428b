import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { Group } from '@/group/Group'
import { appEvents, type AppEvents } from '@/shell/events'
import { quoted } from '@/shell/languages/quoted'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { watchSession } from '@/shell/session/sameSession'
import { isSwitchedOff } from '@/tenant/inUse'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { shortened } from '@/ui/utilities/shortened'
import { ZvUtilsService } from '@/ui/utilities/ZvUtilsService'
import { plainTextOf } from './draftText'
import { messageDrafts } from './messageDrafts'

/** More than a popup shows without scrolling. */
const LONGEST = 300

/** The groups whose words are being shown. */
const shown = new Set<Id>()

/** Whether the organisation has switched such groups off: they are there again with the switch, and so are the words. */
async function isOff({ rapid }: Group) {
  await TenantConfigurationService.refreshTenantProperties().catch(() => undefined) // has been logged
  return isSwitchedOff(rapid ? 'rapidGroups' : 'groups')
}

/**
 * Gives back what somebody was writing in a group that is gone for them: no screen shows it any more. Files alone wait, in case
 * the group comes back.
 */
async function giveBack({ groupId, gone }: AppEvents['group:clearcache']) {
  const isLost = () => !GroupCacheService.existsCachedGroup(groupId)
  if (!isLost() || shown.has(groupId) || !messageDrafts.isWritten(groupId)) return
  const hasLeft = watchSession()
  const text = plainTextOf(messageDrafts.draftOf(groupId).messageContent).trim()
  if (!text || (gone && (await isOff(gone))) || !isLost() || hasLeft() || shown.has(groupId)) return
  shown.add(groupId)
  await ZvPopupService.show(t('messages.popup.title.lost_draft'), quoted(shortened(text, LONGEST)), {
    buttons: [
      { text: t('common.button.close') },
      { text: t('messages.asbutton.copy_text'), isMain: true, onTap: () => ZvUtilsService.copyTextToClipboard(text) },
    ],
  })
  shown.delete(groupId)
  if (isLost() && !hasLeft()) messageDrafts.drop(groupId) // they have seen it
}

export const lostDrafts = {
  start: () => void appEvents.on('group:clearcache', (lost) => void giveBack(lost)),
}
