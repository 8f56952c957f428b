import { t, type PopupUnder, type TextKey } from '@/shell/languages/texts'
import { orderOf } from '@/shell/orderOf'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure, reporting } from '@/ui/modal/reportFailure'
import { saveMerged } from '@/ui/modal/saveMerged'
import { NOTHING_WRITTEN, tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import { withSpinner } from '@/ui/modal/withSpinner'
import type { ChannelWrapper } from '../ChannelWrapper'
import { articlePages } from './articlePages'
import type { Channel } from './Channel'
import { mergeChannel } from './channelDerivation'
import { channelLoading, removeChannel, unwantedChannels } from './channelLoading'
import { channelStore } from './channelStore'
import { ContentDataService } from './ContentDataService'

type Failure = PopupUnder<'createoreditchannel.notification'>
const failureKeys = (name: Failure): [body: TextKey, title: TextKey] => [
  `createoreditchannel.notification.body.${name}`,
  `createoreditchannel.notification.title.${name}`,
]

/** Does what the user has asked for, with a spinner, and tells how it went. Fails when it did; nothing when nothing has come of it. */
async function perform<T>(
  action: 'save' | 'delete',
  logText: string,
  failure: Failure,
  work: () => Promise<T>,
  isStillPossible = () => true,
) {
  try {
    const result = await withSpinner(() => sameSession(work()), t(`common.notification.${action}_progress`))
    if (result !== undefined) NotificationFactory.success(t(`common.notification.${action}_success`))
    return result
  } catch (error) {
    if (!(await tellIfImpossible(error, isStillPossible, action === 'delete' ? NOTHING_WRITTEN : undefined)))
      reportFailure(error, `ChannelCacheService: ${logText}`, { tell: failureKeys(failure) })
    throw error
  }
}

function take(channel: Channel) {
  const wrapper = mergeChannel(channel)
  channelStore.sort()
  return wrapper
}

/** Creates a channel of which the user is an owner. */
async function createChannel(channel: Channel): Promise<ChannelWrapper> {
  const wrapper = await perform('save', 'Error creating channel', 'create_channel_error', async () => {
    const created = take(await ContentDataService.createChannel(channel))
    // A new channel has no posts that would have to be loaded.
    Object.assign(created.articlesMetaData, {
      articleWrappers: [],
      articleWrappersDraft: [],
      loadingState: 'posts_loaded',
    })
    return created
  })
  try {
    return take(await sameSession(ContentDataService.addOwnerToChannel(wrapper.channel.id, UserService.getUserId()!)))
  } catch (error) {
    const isNamed = wrapper.channel.ownerRestriction.userIds.includes(UserService.getUserId()!)
    const tell = !isNamed && failureKeys('add_owner_error')
    reportFailure(error, 'ChannelCacheService: Error adding current user as channel owner', { tell })
    return wrapper // the channel is there
  }
}

/** Whether the user may change a channel, and delete it. */
const mayEdit = (id: Id) => UserService.hasRoleAdmin() || UserService.isChannelOwner(id)

/** False when the user leaves it to somebody else's text. */
async function updateChannel(edited: Channel, before: Channel) {
  const { loadChannels, loadChannelsForAdminRealm: loadAll, updateChannel: send } = ContentDataService
  const load = async () =>
    (await (UserService.hasRoleAdmin() ? loadAll : loadChannels)()).find(({ id }) => id === edited.id)
  const update = () => saveMerged({ before, edited, load, send })
  const mayStillEdit = () => mayEdit(edited.id)
  const updated = await perform('save', 'Error updating channel', 'update_channel_error', update, mayStillEdit)
  if (!updated) return false
  take(updated)
  void refresh(edited)
  return true
}

/** Type and rights can be different now, and with them the posts and their order. */
async function refresh({ id }: Channel) {
  await channelLoading.reload()
  const wrapper = channelStore.find(id)
  if (wrapper) await articlePages.followChange(wrapper)
}

async function deleteChannel({ channel: { id } }: ChannelWrapper) {
  const remove = () => ContentDataService.deleteChannel(id).then(() => true)
  await unwantedChannels.during(id, () =>
    perform('delete', 'Error deleting channel', 'delete_channel_error', remove, () => mayEdit(id)),
  )
  removeChannel(id)
}

/** For administrators: the channels get the order of the list. */
async function reorderChannels(wrappers: ChannelWrapper[]) {
  const order = orderOf(
    'channelId',
    wrappers.map(({ channel }) => channel),
  )
  const saving = sameSession(ContentDataService.reorderChannels(order))
  await reporting(saving, 'ChannelCacheService: Error reordering channels', { tell: true })
  wrappers.forEach(({ channel }, index) => (channel.position = index + 1))
  void channelLoading.reload()
}

const loadChannelsForAdminRealm = () =>
  reporting(
    sameSession(ContentDataService.loadChannelsForAdminRealm()),
    'ChannelCacheService: Error loading the channels of the organisation',
  )

export const channelOperations = {
  createChannel,
  updateChannel,
  deleteChannel,
  reorderChannels,
  loadChannelsForAdminRealm,
}
