/*
 * Starts the app's services one after another and leaves the rich text editor for later. The calls
 * in startServices run in a fixed order and none is awaited. connectEditor is only registered with
 * the update hub there, once for the end of start-up and once for sign-in, and imports its two
 * modules when it is called.
 */
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import { ZvFileCacheService } from '@/document/data/ZvFileCacheService'
import { HelpCenterService } from '@/ui/help/HelpCenterService'
import { ImageInMemoryCacheService } from '@/ui/image/ImageInMemoryCacheService'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import { ActiveDirectoryService } from '@/account/company/ActiveDirectoryService'
import { NavigationService } from '@/navigation/NavigationService'
import { InAppNotificationService } from '@/notification/InAppNotificationService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { UserCacheService } from '@/user/data/UserCacheService'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { GroupNavigationService } from '@/group/GroupNavigationService'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { GalleryCacheService } from '@/group/gallery/GalleryCacheService'
import { showChatPicturesInGallery } from '@/group/gallery/galleryPictures'
import { messageDrafts } from '@/chat/composer/messageDrafts'
import { MessagesCacheService } from '@/chat/data/MessagesCacheService'
import { BASE_CONFIG } from '@/shell/config'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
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
  // startPhone waits for this same call, but here nothing does: the services below start before
  // any asynchronous part of it is done.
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
  // The condition is evaluated when the hub runs the callback, not at registration, so a sign-in
  // that happens in between counts.
  ZvUpdateService.afterStartup('rich-text-editor', () => showsTexts() && connectEditor())
  // Serves those for whom the condition above was false at start-up. Where it was true, a sign-in
  // runs connectEditor again: the imports give the modules already loaded, but
  // RichTextEditorService.start is called once more.
  ZvUpdateService.onSignInAndSignOut('rich-text-editor', connectEditor)
}

/** The editor and its pictures come when the app has started; nothing on the first screens needs them. */
async function connectEditor() {
  // Both modules load side by side. If either import fails, the promise rejects and the editor
  // isn't started; the next call tries again.
  const [{ RichTextEditorService }, { UploadDocumentService }] = await Promise.all([
    import('@/document/editor/RichTextEditorService'),
    import('@/document/upload/UploadDocumentService'),
  ])
  RichTextEditorService.start(UploadDocumentService)
}
