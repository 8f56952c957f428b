import type { Restriction } from '@/shell/records'
import { isHere, isIn, userIdsOf } from '../frame/rights'
import type { Tenant } from '../frame/tenant'
import { onDeletedUserGroup } from '../user/userGroups'
import { adminWhoEnded, canSignIn, findPresent, onChangedAccount } from '../user/users'
import { announce, isReached, replaceForm } from './flow'
import { formsOf, isFinished, type StoredForm, type StoredTemplate } from './forms'

/** Gives a form that is on its way to more people, and tells those who didn't have it. */
function passTo(tenant: Tenant, form: StoredForm, people: Restriction) {
  const { flowState, receivers } = form
  const before = receivers[flowState]!
  const userIds = people.userIds.filter((userId) => !before.userIds.includes(userId))
  const userGroupIds = people.userGroupIds.filter((groupId) => !before.userGroupIds.includes(groupId))
  if (!userIds.length && !userGroupIds.length) return
  const after = {
    ...before,
    userIds: [...before.userIds, ...userIds],
    userGroupIds: [...before.userGroupIds, ...userGroupIds],
  }
  replaceForm(tenant, { ...form, receivers: { ...receivers, [flowState]: after } })
  const reached = [...userIdsOf(tenant, { userIds, userGroupIds })]
  const others = reached.filter((userId) => !isIn(tenant, before, tenant.users.get(userId)!))
  announce(tenant, { ...form, receivers: { [flowState]: { userIds: others, userGroupIds: [] } } }, 'INIT', undefined)
}

/** Whoever is put on a list of a template also gets the forms that wait there: the others can be away, or have left. */
export function passOn(tenant: Tenant, { id, recipients }: StoredTemplate) {
  for (const form of formsOf(tenant).forms.values()) {
    const { templateId, flowState, receivers } = form
    const listId = receivers[flowState]?.listId
    if (templateId !== id || !listId || isFinished(form)) continue
    const list = recipients?.[flowState as 'L1' | 'L2']?.find((entry) => entry.id === listId)
    if (list) passTo(tenant, form, list.restriction)
  }
}

/** Whether nobody is left who could work on a form. What came with a campaign or survey is for its recipient alone. */
function isLost(tenant: Tenant, form: StoredForm) {
  const receivers = form.receivers[form.flowState]
  return receivers && !isFinished(form) && !form.sendingId && !form.preview && !isReached(tenant, receivers)
}

/** What waits for nobody any more goes to an administrator, by whom it can be done or given on. */
function passToAdmin(tenant: Tenant, admin = findPresent(tenant, (user) => user.admin && canSignIn(user))) {
  if (!admin) return
  for (const form of formsOf(tenant).forms.values())
    if (isLost(tenant, form)) passTo(tenant, form, { userIds: [admin.id], userGroupIds: [] })
}

/** Sees to it that forms on their way always wait for somebody. */
export function keepReceivers(tenant: Tenant) {
  passToAdmin(tenant) // earlier versions left them where they were
  onChangedAccount(tenant, (user) => {
    if (!isHere(user)) passToAdmin(tenant, adminWhoEnded(tenant, user))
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
