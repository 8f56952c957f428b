import dayjs, { type ConfigType } from 'dayjs'
import { shallowRef } from 'vue'
import { BaseUrl, Config } from '@/shell/config'
import { isTime } from '@/shell/records'
import { TenantConfigurationService } from './TenantConfigurationService'

/** Anything that dayjs reads as a date. */
type Date = ConfigType

/** Tells a changed picture from the old one in addresses: by the time of the change, or the mark that the server has for it. */
const versionOf = (lastModified: Date) =>
  typeof lastModified === 'string' && !isTime(lastModified)
    ? encodeURIComponent(lastModified)
    : dayjs(lastModified).valueOf()

/** A changed picture has another address, so that no cache shows the old one. */
const marker = (lastModified: Date) =>
  `?last_modified=${lastModified === undefined || lastModified === null ? 'unknown' : versionOf(lastModified)}`

const user = (id: string) => `${BaseUrl.image}user/${id}`
const group = (id: string) => `${BaseUrl.image}group/${id}`
const gallery = (groupId: string, galleryId: string) => `${group(groupId)}/gallery/${galleryId}`
const article = (channelId: string, articleId: string) => `${BaseUrl.image}channel/${channelId}/article/${articleId}`

/** Where a phone keeps the organisation's icon. */
const keptIcon = shallowRef<{ url: string; address: string }>()

/** The organisation's own icon, else the app's. Follows changes of the organisation where templates call it. */
function tenantAppIcon(builtIn: string, forceDefault = false) {
  const { iconURL } = TenantConfigurationService.getTenantProperties()
  if (!forceDefault && iconURL) return keptIcon.value?.url === iconURL ? keptIcon.value.address : iconURL
  return `${Config.imagePath}${builtIn}?cache=${Config.AppVersion}`
}

/** The addresses of the back end's pictures. */
export const ImageUrlService = {
  multiAttributeImageUpload: () => `${BaseUrl.image}app/field/attribute/image`,
  tenantAppIconUpload: () => `${BaseUrl.image}app/icon`,

  profileUpload: user,
  profilePreview: (userId: string, lastModified?: Date) => `${user(userId)}/preview${marker(lastModified)}`,
  profileAvatar: (userId: string, lastModified?: Date) => `${user(userId)}/avatar${marker(lastModified)}`,

  groupSmallSquare: (groupId: string, lastModified?: Date) => `${group(groupId)}/avatar${marker(lastModified)}`,
  groupPreview: (groupId: string, lastModified?: Date) => `${group(groupId)}/preview${marker(lastModified)}`,
  eventPreview: (groupId: string, eventId: string, lastModified?: Date) =>
    `${group(groupId)}/event/${eventId}/preview${marker(lastModified)}`,
  eventPreviewUpload: (groupId: string, eventId: string) => `${group(groupId)}/event/${eventId}`,

  gallerySmallPreview: (groupId: string, galleryId: string) => `${gallery(groupId, galleryId)}/small`,
  galleryMediumPreview: (groupId: string, galleryId: string) => `${gallery(groupId, galleryId)}/medium`,
  galleryPreview: (groupId: string, galleryId: string) => `${gallery(groupId, galleryId)}/preview`,

  channelArticlePreview: (channelId: string, articleId: string, lastModified?: Date) =>
    `${article(channelId, articleId)}/preview${marker(lastModified)}`,
  channelArticlePreviewForPublicArea: (channelId: string, articleId: string, lastModified?: Date) =>
    `${article(channelId, articleId)}/public${marker(lastModified)}`,
  channelArticlePreviewUpload: (channelId: string, articleId: string) => `${article(channelId, articleId)}/multipart`,

  setKeptIcon: (url: string, address: string) => void (keptIcon.value = { url, address }),
  tenantAppIconBig: (forceDefault?: boolean) => tenantAppIcon('logo--splash.png', forceDefault),
  tenantAppIconSmall: (forceDefault?: boolean) => tenantAppIcon('logo.png', forceDefault),
}
