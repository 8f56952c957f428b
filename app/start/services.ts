import { ZvDocumentCacheService } from '../common/documents/ZvDocumentCacheService'
import { ZvFileCacheService } from '../common/documents/ZvFileCacheService'
import { HelpCenterService } from '../common/help/HelpCenterService'
import { ImageInMemoryCacheService } from '../common/image/ImageInMemoryCacheService'
import { ModalPresenterService } from '../common/modal/ModalPresenterService'
import { ActiveDirectoryService } from '../common/navigation/ActiveDirectoryService'
import { NavigationService } from '../common/navigation/NavigationService'
import { InAppNotificationService } from '../common/notices/InAppNotificationService'
import { TenantConfigurationService } from '../common/tenant/TenantConfigurationService'
import { UserCacheService } from '../common/user/UserCacheService'
import { BadgeCacheService } from '../components/badge/BadgeCacheService'
import { GroupNavigationService } from '../components/group/GroupNavigationService'
import { GroupCacheService } from '../components/group/data/GroupCacheService'
import { GalleryCacheService } from '../components/group/gallery/GalleryCacheService'
import { showChatPicturesInGallery } from '../components/group/gallery/galleryPictures'
import { messageDrafts } from '../components/group/messages/composer/messageDrafts'
import { MessagesCacheService } from '../components/group/messages/data/MessagesCacheService'
import { BASE_CONFIG } from '../shell/config'
import { UserService } from '../shell/session/UserService'
import { ZvUpdateService } from '../shell/update/ZvUpdateService'
import { startDocumentParents } from './documentParents'

/** Lets every service register with the update hub and its events. A service may rely on those above it. */
export function startServices() {
  TenantConfigurationService.start()
  ActiveDirectoryService.start()
  UserCacheService.start()
  GroupCacheService.start()
  startDocumentParents()
  GalleryCacheService.start()
  showChatPicturesInGallery()
  ZvFileCacheService.start()
  ZvDocumentCacheService.start()
  BadgeCacheService.start()
  MessagesCacheService.start()
  messageDrafts.start()
  ImageInMemoryCacheService.start()
  ModalPresenterService.start()
  InAppNotificationService.start()
  HelpCenterService.start()
  NavigationService.start()
  GroupNavigationService.start()
  // Who has to sign in first sees no text with pictures.
  const showsTexts = () => UserService.signedIn() || BASE_CONFIG.switches.enablePublicArea
  ZvUpdateService.afterStartup('rich-text-editor', () => showsTexts() && connectEditor())
  ZvUpdateService.onSignInAndSignOut('rich-text-editor', connectEditor)
}

/** The editor and its pictures come when the app has started; nothing on the first screens needs them. */
async function connectEditor() {
  const [{ RichTextEditorService }, { UploadDocumentService }] = await Promise.all([
    import('../common/rich-text-editor/RichTextEditorService'),
    import('../common/upload/UploadDocumentService'),
  ])
  RichTextEditorService.start(UploadDocumentService)
}
