import { h } from 'vue'
import { additions } from '@/shell/http/additions'
import { t, tHtml, type TextKey } from '@/shell/languages/texts'
import type { Restriction } from '@/shell/records'
import { markupText, type PopupText } from '@/ui/modal/markupText'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { UserCacheService } from '../data/UserCacheService'
import { groupPeople } from './groupPeople'

type Restrictions = (Partial<Restriction> | undefined)[]

/** Where calendars, maps, links and forms show. Outside of the signed-in app everybody sees them. */
export interface Areas {
  activeInInternalArea?: boolean
  activeInPublicArea?: boolean
}

const VERY_LIMITED = 'common.popup.body.visibility_very_limited'

const ask = (title: string, body: PopupText) => ZvPopupService.confirm(title, body, t('common.button.yes_save_changes'))

const askPlainly = (body: TextKey = 'common.notification.body.really_save_changes') =>
  ask(t('common.notification.title.really_save_changes'), markupText(body))

const groupsIn = (restrictions: Restrictions) => restrictions.flatMap((restriction) => restriction?.userGroupIds ?? [])

/** Whether nobody would see the record, or a single person. A user group whose people aren't known counts as several. */
export function isVeryLimited(restrictions: Restrictions, { activeInInternalArea, activeInPublicArea }: Areas = {}) {
  if (activeInPublicArea && (!activeInInternalArea || additions.areTaken)) return false // users see what visitors see
  const userIds = new Set(restrictions.flatMap((restriction) => restriction?.userIds ?? []))
  for (const groupId of groupsIn(restrictions)) {
    if (userIds.size > 1) return false
    const people = groupPeople.of(groupId)
    if (!Array.isArray(people)) return false
    for (const id of people) userIds.add(id)
  }
  return userIds.size <= 1
}

/** Whether the whole organisation sees the record. */
export const isForEverybody = (restrictions: Restrictions) =>
  groupsIn(restrictions).some((groupId) => groupPeople.of(groupId) === 'everybody')

/** Asks before something is saved that these people will see. */
async function showReallySaveDialogWithRestrictionWarning(restrictions: Restrictions, areas: Areas = {}) {
  await groupPeople.load(groupsIn(restrictions))
  return isVeryLimited(restrictions, areas)
    ? ask(t('common.label.visibility_very_limited'), t(VERY_LIMITED))
    : askPlainly()
}

/**
 * As above, for forms, whose visibility is set in a dialog of its own: the warning leads there, and nothing is saved then.
 * Without any restriction everybody sees them.
 */
async function showReallySaveDialogWithRestrictionWarningFormCampaignSurvey(
  restriction: Partial<Restriction> | null | undefined,
  openSettings: () => void,
  areas: Areas = {},
  plainBody?: TextKey,
) {
  if (restriction) await groupPeople.load(groupsIn([restriction]))
  if (!restriction || !isVeryLimited([restriction], areas)) return askPlainly(plainBody)
  // Only with an address can the link be reached by keyboard.
  const limited = tHtml(`${VERY_LIMITED}.form_campaign_survey`).replace('<a>', '<a href="#">')
  const innerHTML = plainBody ? `${limited}<br><br>${tHtml(plainBody)}` : limited
  const popup = ask(t('common.label.visibility_very_limited'), () => h('span', { innerHTML, onClick: follow }))
  function follow(event: Event) {
    if (!(event.target as Element).closest('a')) return
    event.preventDefault()
    popup.close(false)
    openSettings()
  }
  return popup
}

/**
 * Asks before something is saved that only a few should see. Fails when the people behind the restrictions can't be counted.
 */
async function showReallySaveDialogNotRestrictedEnoughWarning(maxUserCount: number, ...restrictions: Restriction[]) {
  const users = await UserCacheService.loadAllowed(...restrictions)
  if (users.length <= maxUserCount) return askPlainly()
  return ask(
    t('common.label.visibility_not_restricted_enough', { userCount: users.length }),
    t('common.popup.body.visibility_not_restricted_enough'),
  )
}

/** Asks before something is saved, and warns when too few or too many people would see it. True: save it. */
export const PermissionService = {
  showReallySaveDialog: askPlainly,
  showReallySaveDialogWithRestrictionWarning,
  showReallySaveDialogWithRestrictionWarningFormCampaignSurvey,
  showReallySaveDialogNotRestrictedEnoughWarning,
}
