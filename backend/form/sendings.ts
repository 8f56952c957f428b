import type { MultipleIdValue, SendingStatistic } from '@/form/data/Form'
import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import type { Tenant } from '../frame/tenant'
import { canSignIn } from '../user/users'
import {
  asShown,
  formsIn,
  formsOf,
  isAnonymous,
  isFinished,
  oversees,
  ownCopy,
  type Sending,
  type StoredForm,
} from './forms'

/** Stands in place of the people who answer anonymously. */
const NOBODY = 'unknown'

export const recipientOf = ({ receivers }: StoredForm): Id => receivers.L1!.userIds[0]!

function listOf({ flowState, workedAt, openedAt }: StoredForm) {
  if (flowState === 'CONFIRM') return 'confirm'
  if (flowState === 'CANCEL') return 'cancel'
  if (workedAt) return 'inWork'
  return openedAt ? 'read' : 'unread'
}

/** Who can't sign in doesn't keep a sender waiting. */
const isWaitedFor = (tenant: Tenant, form: StoredForm) => {
  const user = tenant.users.get(recipientOf(form))
  return user !== undefined && canSignIn(user)
}

const willRegister = (user: User | undefined) => user?.state === 'INVITED' && user.enabled
/** The forms of people who have yet to register: they stand beside the others. */
export const unregisteredIn = (tenant: Tenant, sending: Sending) =>
  formsIn(tenant, sending).filter((form) => willRegister(tenant.users.get(recipientOf(form))))

/**
 * The forms of a sending that its sender is told of, in figures and files alike. Of anonymous ones also those of people who have
 * left: if they dropped out, it would be known that the answers are from the others. Who has never registered can't have answered.
 */
export function countedIn(tenant: Tenant, sending: Sending) {
  const isHidden = isAnonymous(sending.original, 'L1')
  const isCounted = (form: StoredForm) =>
    isHidden ? tenant.users.get(recipientOf(form))?.state !== 'INVITED' : isFinished(form) || isWaitedFor(tenant, form)
  return formsIn(tenant, sending).filter(isCounted)
}

/**
 * Among how many people whoever answers anonymously is hidden: all besides the sender who can still sign in. Whoever has answered
 * goes like the others, or locking somebody out would tell it. A preview hasn't gone to them yet.
 */
export function reachedCountOf(tenant: Tenant, sending: Sending) {
  const { original } = sending
  if (original.preview || !isAnonymous(original, 'L1')) return undefined
  const others = formsIn(tenant, sending).filter((form) => recipientOf(form) !== original.startedBy)
  return others.filter((form) => isWaitedFor(tenant, form)).length
}

function statisticOf(tenant: Tenant, sending: Sending): SendingStatistic {
  const isHidden = isAnonymous(sending.original, 'L1')
  const entryOf = (form: StoredForm) => ({ userId: isHidden ? NOBODY : recipientOf(form) })
  const unregistered = unregisteredIn(tenant, sending).map(entryOf)
  const statistic: SendingStatistic = { unread: [], read: [], inWork: [], confirm: [], cancel: [], unregistered }
  for (const form of countedIn(tenant, sending)) statistic[listOf(form)].push(entryOf(form))
  return statistic
}

function sendingFor(tenant: Tenant, user: User, sending: Sending): MultipleIdValue {
  const { id, templateId, title, description, items, anonymous, preview, startedBy, histories } = asShown(
    sending.original,
  )
  const isOverseer = oversees(tenant, user, sending)
  return {
    refId: { id },
    formId: ownCopy(tenant, user, sending)?.id,
    templateId,
    title,
    description,
    items,
    sentBy: anonymous.INIT ? undefined : startedBy,
    sentAt: histories[0]!.createdAt,
    statistic: isOverseer ? statisticOf(tenant, sending) : undefined,
    anonymous,
    reachedCount: reachedCountOf(tenant, sending),
    preview,
    currentUserHasPermissionToExport: isOverseer,
  }
}

/** The sendings of a template that the user has sent, received or may look into; newest first. */
export const sendingsFor = (tenant: Tenant, user: User, templateId: Id) =>
  [...formsOf(tenant).sendings.values()]
    .filter(({ original }) => original.templateId === templateId)
    .filter((sending) => oversees(tenant, user, sending) || ownCopy(tenant, user, sending))
    .map((sending) => sendingFor(tenant, user, sending))
    .sort((a, b) => b.sentAt.localeCompare(a.sentAt))
