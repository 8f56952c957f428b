import type { FormInstance } from '@/form/data/Form'
import type { User } from '@/user/data/User'
import { isHere, userIdsOf } from '../frame/rights'
import type { Tenant } from '../frame/tenant'
import { onlyDayOf } from '../frame/wallClock'
import { canSignIn } from '../user/users'
import { asShown, formsOf, isAnonymous, isWith, mayDelete, peopleOn, withoutPeople, type StoredForm } from './forms'
import { reachedCountOf } from './sendings'

/**
 * The lists to choose from. Whoever sends a campaign or survey learns of how many people they consist. Anonymous answers are
 * hidden only among those who can give one now.
 */
function listsFor(tenant: Tenant, form: StoredForm) {
  const lists = withoutPeople(form.recipients)
  if (form.flowState !== 'INIT' || !form.config.multiple || !lists?.L1) return lists
  const isReached = isAnonymous(form, 'L1') ? canSignIn : isHere
  const L1 = lists.L1.map((list) => {
    const others = [...userIdsOf(tenant, peopleOn(tenant, form, 'L1', list.id))].filter((id) => id !== form.startedBy)
    return { ...list, reachedCount: others.filter((id) => isReached(tenant.users.get(id)!)).length }
  })
  return { ...lists, L1 }
}

/** The record as the user gets it; nothing in it names those who stay anonymous. */
export function formFor(tenant: Tenant, user: User | undefined, form: StoredForm): FormInstance {
  const { startedBy, begunAt: _begun, receivers: _receivers, sendingId: _id, ...others } = form
  const { openedAt: _opened, workedAt: _worked, ...record } = others
  const assignedToMe = Boolean(user && form.flowState !== 'INIT' && isWith(tenant, user, form))
  const sending = assignedToMe && formsOf(tenant).sendings.get(form.sendingId ?? '')
  return {
    ...record,
    items: asShown(form).items,
    recipients: listsFor(tenant, form),
    histories: form.histories.map(({ userId, ...entry }) => {
      if (!isAnonymous(form, entry.from)) return { ...entry, ...(userId && { userId }) }
      // The start keeps its minute: whoever has to work on a form is told of it at once.
      return entry.from === 'INIT' ? entry : { ...entry, createdAt: onlyDayOf(tenant, entry.createdAt) }
    }),
    assignedToMe,
    createdByMe: Boolean(user && startedBy === user.id),
    currentUserHasPermissionToDelete: Boolean(user && mayDelete(tenant, user, form)),
    reachedCount: sending ? reachedCountOf(tenant, sending) : undefined,
  }
}
