import type { Id, Restriction } from '@/shell/records'
import type { User } from '@/user/data/User'
import { everyMinute } from '../frame/duties'
import { isHere, userIdsOf } from '../frame/rights'
import type { Tenant } from '../frame/tenant'
import { changedByItself } from '../frame/unattended'
import { onDeletedUserGroup } from '../user/userGroups'
import { adminWhoEnded, canSignIn, findPresent, onChangedAccount } from '../user/users'
import { announce, forgetAssignment, isReached, replaceForm } from './flow'
import { allForms, formsOf, isFinished, listNow, type StoredForm, type StoredTemplate } from './forms'

/** Gives a form that is on its way to other people. Who hasn't had it is told, and it no longer waits for the former ones. */
function passTo(tenant: Tenant, form: StoredForm, people: Restriction & { listId?: Id }) {
  const { flowState, receivers } = form
  const [before, after] = [userIdsOf(tenant, receivers[flowState]), userIdsOf(tenant, people)]
  replaceForm(tenant, { ...form, receivers: { ...receivers, [flowState]: people } })
  const lost = new Set([...before].filter((userId) => !after.has(userId)))
  if (lost.size) forgetAssignment(tenant, form, lost)
  const userIds = [...after].filter((userId) => !before.has(userId))
  announce(tenant, { ...form, receivers: { [flowState]: { userIds, userGroupIds: [] } } }, 'INIT', undefined)
}

/**
 * What waits at a list of a template is for those who are on it now: the others can be away, have left, or were never meant to
 * have it. When an administrator leaves nobody there, they get it themselves.
 */
export function passOn(tenant: Tenant, me: User, before: StoredTemplate, template: StoredTemplate) {
  for (const form of formsOf(tenant).forms.values()) {
    const { templateId, flowType, flowState, receivers } = form
    const listId = receivers[flowState]?.listId
    if (templateId !== template.id || !listId || isFinished(form)) continue
    const [former, list] = [before, template].map((each) => listNow(each, form, flowState as 'L1' | 'L2', listId))
    if (list && isReached(tenant, list.restriction)) passTo(tenant, form, { ...list.restriction, listId: list.id })
    // A template that has lost the whole stage takes nothing from anybody, nor does a list that was empty already.
    else if (template.flowType === flowType && isReached(tenant, former?.restriction))
      passTo(tenant, form, { userIds: [me.id], userGroupIds: [], listId })
  }
}

/** Whether nobody is left who could work on a form. What came with a campaign or survey is for its recipient alone. */
function isLost(tenant: Tenant, form: StoredForm) {
  const receivers = form.receivers[form.flowState]
  return receivers && !isFinished(form) && !form.sendingId && !form.preview && !isReached(tenant, receivers)
}

/** What waits for nobody any more goes to an administrator, by whom it can be done or given on. Tells whether there was any. */
function passToAdmin(tenant: Tenant, admin = findPresent(tenant, (user) => user.admin && canSignIn(user))) {
  const lost = admin ? allForms(tenant).filter((form) => isLost(tenant, form)) : []
  for (const form of lost) {
    const before = form.receivers[form.flowState]!
    passTo(tenant, form, { ...before, userIds: [...before.userIds, admin!.id] })
  }
  return lost.length > 0
}

/** Sees to it that forms on their way always wait for somebody. */
export function keepReceivers(tenant: Tenant) {
  passToAdmin(tenant) // earlier versions left them where they were
  onChangedAccount(tenant, (user) => {
    if (!isHere(user)) passToAdmin(tenant, adminWhoEnded(tenant, user))
  })
  // User groups lose their last one in many ways, such as by a profile.
  everyMinute(tenant, () => {
    if (passToAdmin(tenant)) changedByItself.tell(tenant)
  })
  // Nobody could finish what was sent to a user group that is deleted, or look it up.
  onDeletedUserGroup(tenant, (isNamedIn, keepPeople) => {
    for (const form of formsOf(tenant).forms.values()) {
      const stages = Object.entries(form.receivers)
      if (!stages.some(([, people]) => isNamedIn(people))) continue
      const receivers = Object.fromEntries(stages.map(([stage, people]) => [stage, keepPeople(people)]))
      replaceForm(tenant, { ...form, receivers })
    }
  })
}
