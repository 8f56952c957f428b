// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { afterEach, expect, it, vi } from 'vitest'
import { calendarsOf } from '../../../backend/calendar/calendarService'
import { dispatchOf } from '../../../backend/dispatch/dispatch'
import { formsOf } from '../../../backend/form/forms'
import { channelsOf } from '../../../backend/channel/channels'
import type { Calendar } from '@/calendar/data/Calendar'
import { CalendarCacheService } from '@/calendar/data/CalendarCacheService'
import { newPost } from '@/channel/edit/postForm'
import * as articleSaving from '@/channel/data/articleSaving'
import { ChannelCacheService } from '@/channel/data/ChannelCacheService'
import type { NewDispatchMapping } from '@/dispatch/data/Dispatch'
import { DocumentDispatchCacheService } from '@/dispatch/data/DocumentDispatchCacheService'
import { EventCacheService } from '@/event/data/EventCacheService'
import { attempt } from '@/event/edit/sendEvent'
import { FormCacheService } from '@/form/data/FormCacheService'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { Group } from '@/group/Group'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { Id } from '@/shell/records'
import type { UserGroup } from '@/user/data/User'
import { UserCacheService } from '@/user/data/UserCacheService'
import { popups } from './popups'

/**
 * The five caches started here serve the cases below, which read their records from them or send
 * through them.
 */
const backend = useBackend(() => {
  GroupCacheService.start()
  ChannelCacheService.start()
  CalendarCacheService.start()
  EventCacheService.start()
  FormCacheService.start()
})
// Cases change the tenant's records in place, by adding owners, deleting a group or setting
// `admin`, and all of them share this one backend. The sign-out is awaited before the reset is
// caused.
afterEach(async () => {
  await backend.signOutHere()
  await backend.cause('reset')
})

/**
 * The second half of a case. The function that returns it prepares everything while sending is
 * still possible; this one is called only after the right or the place has gone.
 */
type Send = () => Promise<unknown>
const group = { id: 'g3' }
/**
 * The wrapper is fetched before the ending runs, so the post is built from a channel that was
 * still open to its writer.
 */
const sendPost = async (): Promise<Send> => {
  const wrapper = await vi.waitUntil(() => ChannelCacheService.getChannelWrapper('c2'))
  return () => articleSaving.saveArticle(wrapper, { article: newPost(wrapper.channel) })
}
const sendEvent = async (): Promise<Send> => {
  const { event } = await vi.waitUntil(() => EventCacheService.getEventWrapper('g3', 'e13'))
  return () => attempt('publish', group, () => EventCacheService.publishEvent(event, group, { notify: false }))
}
/**
 * The form is created before the ending, so there is one to delete or whose template can be
 * closed. Waiting for `t4` comes first because the `!` below relies on it being cached.
 */
const sendForm = async (): Promise<Send> => {
  await vi.waitUntil(() => FormCacheService.getCachedFormTemplateWrapper('t4'))
  const { form } = await FormCacheService.createForm(FormCacheService.generateFormWrapperInstance('t4')!.form)
  return () => FormCacheService.doNextStepForForm(form)
}
const startChat = async (): Promise<Send> => {
  // `vi.mocked` only changes the type; the restore ends the mock, so that the next line loads
  // properties through the real service, before an ending changes them.
  vi.mocked(TenantConfigurationService.getTenantProperties).mockRestore()
  await TenantConfigurationService.getTenantPropertiesFromServerViaTenantKey('tellimora')
  return () => GroupCacheService.create({ rapid: true, name: '', ownerRestriction: { userIds: ['u1', 'u2'] } })
}
const sendGroup = async (): Promise<Send> => {
  // Gives `u4` the right that the ending takes away: `pop` removes the last owner, which is the
  // one pushed here.
  owners(tenant().groups.get('g3')).push('u4')
  const { group: held } = (await GroupCacheService.getOrLoadGroupWrapper('g3', true))!
  const look = { name: held.name, options: held.options! }
  // The first argument is the look as it was, the second differs from it only in the name.
  return () => GroupCacheService.changeLook(look, { ...look, name: 'Coffee' }, held)
}
const sendChannel = async (): Promise<Send> => {
  owners(channelsOf(tenant()).get('c2')).push('u4')
  const { channel } = await vi.waitUntil(() => ChannelCacheService.getChannelWrapper('c2'))
  // The spread makes a new object, so `channel` still has its old names when it is passed as the
  // earlier state.
  return () => ChannelCacheService.updateChannel({ ...channel, names: { en: 'Wall' } }, channel)
}
const sendCalendar = async (): Promise<Send> => {
  owners(calendarsOf(tenant()).get('k1')).push('u4')
  const { calendar } = await vi.waitUntil(() => CalendarCacheService.find('k1'))
  return () => CalendarCacheService.update({ ...calendar, names: { en: 'Dates' } }, calendar)
}
const sendBatch = async (): Promise<Send> => {
  // Ownership is granted first here too, for the ending to pop. Two fields are enough for this
  // batch, hence the `Partial` and the cast.
  owners(dispatchOf(tenant()).definitions.get('dd1')).push('u4')
  const batch: Partial<NewDispatchMapping> = { dispatchDefinitionId: 'dd1', title: { en: 'Bonus' } }
  return () => DocumentDispatchCacheService.createDocumentDispatchMapping(batch as NewDispatchMapping)
}
/**
 * Turns a call that needs only an id into the opening of a case. The flag is set before signing in
 * again, because the test's own sign-in came before `u4` was an administrator.
 */
const asAdmin = (send: (id: Id) => Promise<unknown>, id: Id) => async (): Promise<Send> => {
  tenant().users.get('u4')!.admin = true
  await backend.signInHere('tom')
  return () => send(id)
}
const dismiss = () => (tenant().users.get('u4')!.admin = false)
const updateCalendar = (id: Id) => CalendarCacheService.update({ id } as Calendar, { id } as Calendar)
const tenant = () => backend.tenant()
/**
 * Returns the record's own array and no copy, so `push` and `pop` on it change the record. A
 * missing record throws here.
 */
const owners = (record?: Pick<Group, 'ownerRestriction'>) => record!.ownerRestriction.userIds
/**
 * One object shared by several cases, so nothing may be pushed into its arrays. The event case
 * assigns it to the authors and pushes `u4` into the readers, a list it hasn't replaced; its `&&`
 * gets that far because an object is truthy.
 */
const nobody = { userIds: [], userGroupIds: [] }

// Each row holds a description, the opening that returns a `Send`, and the ending that changes the
// backend's records directly.
it.each([
  [
    'a post, the channel no longer being for everyone',
    sendPost,
    () => (channelsOf(tenant()).get('c2')!.articleCreateForEveryoneEnabled = false),
  ],
  ['a post, the channel being lost', sendPost, () => (channelsOf(tenant()).get('c2')!.readerRestriction = nobody)],
  [
    'an event, the right being lost',
    sendEvent,
    () =>
      (tenant().groups.get('g3')!.authorRestriction = nobody) &&
      tenant().groups.get('g3')!.readerRestriction.userIds.push('u4'),
  ],
  ['an event, the group being deleted', sendEvent, () => tenant().groups.delete('g3')],
  ['the name of a group, no longer being its admin', sendGroup, () => owners(tenant().groups.get('g3')).pop()],
  ['the name of a channel, no longer being its owner', sendChannel, () => owners(channelsOf(tenant()).get('c2')).pop()],
  [
    'the name of a calendar, no longer being its owner',
    sendCalendar,
    () => owners(calendarsOf(tenant()).get('k1')).pop(),
  ],
  ['a calendar, no longer being an administrator', asAdmin(updateCalendar, 'k1'), dismiss],
  [
    'a template, no longer being an administrator',
    asAdmin((id) => FormCacheService.loadNewestFormTemplate({ id }), 't4'),
    dismiss,
  ],
  [
    'a user group, no longer being an administrator',
    asAdmin((id) => UserCacheService.updateUserGroup({ id } as UserGroup), 'ug1'),
    dismiss,
  ],
  [
    "somebody else's profile, no longer being an administrator",
    asAdmin((id) => UserCacheService.updateUserProfile(id, { searchable: true }), 'u5'),
    dismiss,
  ],
  [
    'personal documents, the right being lost',
    sendBatch,
    () => owners(dispatchOf(tenant()).definitions.get('dd1')).pop(),
  ],
  ['a form that was closed', sendForm, () => (formsOf(tenant()).templates.get('t4')!.published = false)],
  [
    'a form that was deleted',
    sendForm,
    () => [...formsOf(tenant()).forms.values()].forEach(({ id }) => formsOf(tenant()).forms.delete(id)),
  ],
  ['a new chat, the right being lost', startChat, () => (tenant().properties.createRapidGroupProtection = ['ADMIN'])],
  ['a new chat, fewer people being let in', startChat, () => (tenant().properties.maxMembersInRapidGroup = 2)],
])('whoever sends %s, is not told to try again', async (_what, open, end) => {
  await backend.signInHere('tom')
  const send = await open()
  // Must stand between opening and sending: earlier, the opening itself could fail; later, the
  // request could still succeed.
  end()
  // Not awaited, since the popup is answered only further down and a send might wait for that. The
  // empty catch keeps a rejection from counting as unhandled.
  void send().catch(() => undefined)
  const popup = await vi.waitUntil(() => popups[0])
  expect(popup.title).toBe('This is no longer possible')
  // The next case also looks at the first popup of the shared list, so this one is answered before
  // the case ends.
  popup.answer()
})

it('whoever may no longer send personal documents is led home before the editor takes questions again', async () => {
  await backend.signInHere('tom')
  const send = await sendBatch()
  // Reloads while `u4` is still an owner, so that the definition's absence below comes from the
  // loss of the right.
  await DocumentDispatchCacheService.reload()
  owners(dispatchOf(tenant()).definitions.get('dd1')).pop()
  // The rejection arrives although the popup is answered only in the last line, so the sender
  // isn't held up by it.
  await expect(send()).rejects.toMatchObject({ status: 404 })
  // Checked directly after the rejection, without polling: the definition must be gone by the time
  // the caller hears of the failure.
  expect(DocumentDispatchCacheService.find('dd1')).toBeUndefined()
  popups[0]!.answer()
})
