import { UserService } from '@/shell/session/UserService'
import type { ChannelWrapper } from './ChannelWrapper'

/** Owners and administrators change a channel and the order of its posts. */
export const mayManage = ({ isCurrentUserChannelOwner }: ChannelWrapper) =>
  isCurrentUserChannelOwner || UserService.hasRoleAdmin()
