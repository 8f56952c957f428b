import { watch } from 'vue'
import type { Id } from '@/shell/records'
import { ModalPresenterService, type CloseModal } from '@/ui/modal/ModalPresenterService'
import { GroupCacheService } from '../data/GroupCacheService'

/** Whoever is removed from a group has nothing to set there any more, nor has anybody for a chat that became a group. */
export const closeWithGroup = (id: Id, closeModal: CloseModal<never>) =>
  watch(
    () => GroupCacheService.getGroupWrapper(id)?.group.rapid,
    () => ModalPresenterService.closeWithUpper(closeModal),
  )
