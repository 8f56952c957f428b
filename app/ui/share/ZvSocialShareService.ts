import { texts } from '@/device/texts'
import { Config } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ZvOpenUrlService } from '../open-url/ZvOpenUrlService'

/** Hands a plain text to another app that the user chooses; browsers open their mail app. */
async function share(text: string, subject?: string) {
  if (Config.IsBuildTargetBrowser) return ZvOpenUrlService.sendEmailTo(undefined, subject, undefined, [], text)
  try {
    await texts.share(text, subject)
  } catch (error) {
    // This also happens when the user closes the device's list of apps.
    zvRemoteLogger.error('ZvSocialShareService: openShareSocial - Share via general_sharing error: ', error)
  }
}

/** Pictures are shared by `shareImage` of the documents, which know how to read them. */
export const ZvSocialShareService = { share }
