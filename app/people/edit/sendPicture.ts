import { ZvFileCacheService } from '@/document/data/ZvFileCacheService'
import { pictureOf, type DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import { UploadService } from '@/document/upload/UploadService'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { withSpinner } from '@/ui/modal/withSpinner'
import { isListed } from '@/user/data/isListed'
import { UserCacheService } from '@/user/data/UserCacheService'

/** Gives somebody a new picture. When it fails, the user has been told. */
export const sendPicture = (userId: Id, picked: DocumentForUploadResult) =>
  withSpinner(async () => {
    await UploadService.uploadPortrait(ImageUrlService.profileUpload(userId), pictureOf(picked), picked)
    await ZvFileCacheService.clearProfileCache(userId)
    const now = await UserCacheService.reloadUser(userId).catch(() => undefined) // the next refresh brings it
    // The picture gets its new address when the profile is saved. All that isn't named there stays as it is.
    const searchable = now && isListed(now.user, TenantConfigurationService.getTenantProperties())
    if (searchable !== undefined) await UserCacheService.updateUserProfile(userId, { searchable })
  }, t('common.notification.save_progress'))
