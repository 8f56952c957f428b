/*
 * Bundles the dialogs and the service of this subject.
 */
import type { Subject } from '@/shell/Subject'
import { UserCacheService } from './data/UserCacheService'
import { dialogs } from './dialogs'

export const user: Subject = { dialogs, services: [UserCacheService] }
