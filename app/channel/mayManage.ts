import { UserService } from '@/shell/session/UserService'
import type { ChannelWrapper } from './ChannelWrapper'

/** Whether the user may change a channel and the order of its posts, as owners and administrators do. */
export const mayManage = ({ isCurrentUserChannelOwner }: ChannelWrapper) =>
  isCurrentUserChannelOwner || UserService.hasRoleAdmin()
