import { BASE_CONFIG, Config } from '@/shell/config'

/** A picture for a new person: the plain one, or one of the colourful ones, drawn anew each time. */
function getDefaultImageForProfile(simpleAvatar = false) {
  const number = 1 + Math.floor(Math.random() * BASE_CONFIG.settings.numberOfAvatarImages)
  return `${Config.imagePath}avatar/avatar-${simpleAvatar ? 'default' : number}.jpg`
}

/** The pictures that stand in where a record has none of its own. */
export const DefaultImageService = {
  getDefaultImageForProfile,
  getDefaultImageForLink: () => `${Config.imagePath}default/default_image_link.png`,
}
