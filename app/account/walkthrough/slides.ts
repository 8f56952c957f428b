import { BASE_CONFIG, Config } from '@/shell/config'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'

export const slides = BASE_CONFIG.features.introWalkthrough

/** The pictures of this screen size and language; each customer's build brings its own. */
export function slideImages({ noOfSlides, distinguishPhoneAndTablet } = slides) {
  const width = Config.ScreenDimensions?.width ?? window.innerWidth
  const device = !distinguishPhoneAndTablet ? 'all' : width >= 768 ? 'tablet' : 'phone'
  const language = ZvLanguageService.getLanguage()
  return Array.from({ length: noOfSlides }, (_, index) => `images/intro/image_${index + 1}_${device}_${language}.jpg`)
}
