import { computed, reactive } from 'vue'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import { WHITE } from '@/ui/color-scheme/schemeColors'
import { isNameMissing } from '@/ui/modal/missingName'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { useWorkingCopy } from '@/ui/modal/useWorkingCopy'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { PermissionService } from '@/user/roles/PermissionService'
import type { Channel, ChannelType } from '../data/Channel'
import { ChannelCacheService } from '../data/ChannelCacheService'
import type { EditChannelParameters, EditChannelResult } from '../dialogs'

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
  return channel as Channel
}

function formOf(channel: Channel): Channel {
  const form = {
    ...channel,
    descriptions: channel.descriptions ?? {},
    options: { ...channel.options, color: String(channel.options?.color ?? '') || WHITE },
  }
  GroupCacheService.initRestrictions(form)
  return form
}

export function useEditChannelController(
  { channelWrapper }: EditChannelParameters,
  closeModal: CloseModal<EditChannelResult>,
) {
  const work = useWorkingCopy<Channel, EditChannelResult>({
    name: 'EditChannelController',
    record: formOf(channelWrapper?.channel ?? newChannel()),
    isNew: !channelWrapper,
    closeModal,
    keep: { name: `channel/${channelWrapper?.channel.id ?? 'new'}`, named: 'names' },
  })
  const channel = work.copy

  const save = () =>
    work.finish(async (form, before) => {
      if (isNameMissing(form.names)) return undefined
      const { readerRestriction, authorRestriction, ownerRestriction } = form
      const roles = [readerRestriction, authorRestriction, ownerRestriction]
      if (!(await PermissionService.showReallySaveDialogWithRestrictionWarning(roles))) return undefined
      // A save that fails has told the user.
      if (!channelWrapper) {
        const created = await ChannelCacheService.createChannel(form).catch(() => undefined)
        return created && { type: 'channel_created', channelWrapper: created }
      }
      if (!work.isChanged()) return void work.close()
      return ChannelCacheService.updateChannel(form, before).then(
        (isUpdated) => (isUpdated ? { type: 'channel_updated' as const } : undefined),
        () => undefined,
      )
    })

  const deleteChannel = () =>
    work.finish(async () => {
      const isWanted = await ZvPopupService.confirmDeletion(
        t('createoreditchannel.popup.title.delete_channel'),
        t('createoreditchannel.popup.body.delete_channel'),
      )
      if (!isWanted) return undefined
      return ChannelCacheService.deleteChannel(channelWrapper!).then(
        () => ({ type: 'channel_deleted' as const }),
        () => undefined,
      )
    })

  return reactive({
    channel,
    type: computed<ChannelType>({
      get: () => ChannelCacheService.channelTypeOf(channel),
      set: (type) => ChannelCacheService.setChannelType(type, channel),
    }),
    save,
    deleteChannel,
    cancel: work.cancel,
  })
}
