/*
 * Lets a user create, change or delete a channel through a form that works on a copy of its
 * record. The existing channel, or a set of defaults for a new one, is first completed by `formOf`
 * and then handed to `useWorkingCopy`. The fields, the channel type and the saving steps all share
 * that one copy, so they have to be built after it.
 */
import { computed, reactive } from 'vue'
import { recordSaving } from '@/content/recordSaving'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { rolesOf } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { WHITE } from '@/ui/color-scheme/schemeColors'
import { isNameMissing } from '@/ui/modal/missingName'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { useWorkingCopy } from '@/ui/modal/useWorkingCopy'
import { PermissionService } from '@/user/roles/PermissionService'
import type { Channel, ChannelType } from '../data/Channel'
import { ChannelCacheService } from '../data/ChannelCacheService'
import type { EditChannelParameters } from '../dialogs'

/** `formOf` and the server give the rest. */
type NewChannel = Omit<
  Channel,
  'id' | 'position' | 'favorite' | 'lastModified' | 'descriptions' | 'readerRestriction' | 'authorRestriction'
>

/** A new channel for news, of which its creator is the only owner. */
function newChannel() {
  const channel: NewChannel = {
    names: { [ZvLanguageService.getLanguage()]: '' },
    articleNotificationTypes: ['PUSH'],
    articleCommentAllowed: true,
    articleReactionAllowed: true,
    articleShowAuthorEnabled: true,
    articleCreateForEveryoneEnabled: false,
    staticContentEnabled: false,
    ownerRestriction: { userIds: [UserService.getUserId()!], userGroupIds: [] },
  }
  // The cast hides gaps: `id` and `position`, for example, are still undefined here although
  // `Channel` promises them.
  return channel as Channel
}

function formOf(channel: Channel): Channel {
  // Only the top level and `options` are new objects; nested ones such as `names` are still those
  // of the given channel. `||` also catches the empty string, so a missing colour becomes '' and
  // then `WHITE`.
  const form = {
    ...channel,
    descriptions: channel.descriptions ?? {},
    options: { ...channel.options, color: String(channel.options?.color ?? '') || WHITE },
  }
  // Its result isn't used: it works on `form` itself, and so has to run before the form is
  // returned.
  GroupCacheService.initRestrictions(form)
  return form
}

export function useEditChannelController({ channelWrapper }: EditChannelParameters, closeModal: CloseModal<true>) {
  // Drafts are kept per channel id, while new channels share `channel/new`.
  const work = useWorkingCopy<Channel, true>({
    name: 'EditChannelController',
    record: formOf(channelWrapper?.channel ?? newChannel()),
    isNew: !channelWrapper,
    closeModal,
    keep: { name: `channel/${channelWrapper?.channel.id ?? 'new'}`, named: 'names' },
  })
  const channel = work.copy

  return reactive({
    channel,
    type: computed<ChannelType>({
      get: () => ChannelCacheService.channelTypeOf(channel),
      // Changes the working copy, from which the getter derives the type again.
      set: (type) => ChannelCacheService.setChannelType(type, channel),
    }),
    ...recordSaving<Channel>({
      work,
      // Without a name the check ends here, and the restriction dialog isn't called.
      mayBeSaved: async (form) =>
        !isNameMissing(form.names) && PermissionService.showReallySaveDialogWithRestrictionWarning(rolesOf(form)),
      deletion: ['createoreditchannel.popup.title.delete_channel', 'createoreditchannel.popup.body.delete_channel'],
      create: ChannelCacheService.createChannel,
      // An unchanged form yields `true` without a call to `updateChannel`.
      update: async (form, before) => !work.isChanged() || ChannelCacheService.updateChannel(form, before),
      remove: ChannelCacheService.deleteChannel,
    }),
    cancel: work.cancel,
  })
}
