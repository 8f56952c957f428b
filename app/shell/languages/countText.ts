import { ZvLanguageService } from './ZvLanguageService'

/** "3,000", as the language of the app writes it. */
export const countText = (count: number) => count.toLocaleString(ZvLanguageService.getLanguage())
