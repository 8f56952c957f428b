import { computed, watch } from 'vue'
import type { Id } from '@/shell/records'
import { ModalPresenterService, type CloseModal } from '@/ui/modal/ModalPresenterService'
import { GroupCacheService } from '../data/GroupCacheService'

/** Whoever is removed from a group has nothing to set there any more, nor has anybody for a chat that became a group. */
export function closeWithGroup(id: Id, closeModal: CloseModal<never>) {
  const isLoading = () => GroupCacheService.getGroupsMetaData().groupsLoadingState?.startsWith('groups_loading')
  const kind = computed<boolean | undefined>((before) => {
    const wrapper = GroupCacheService.getGroupWrapper(id)
    return wrapper || !isLoading() ? wrapper?.group.rapid : before // perhaps it is only being loaded anew
  })
  watch(kind, () => ModalPresenterService.closeWithUpper(closeModal))
}
