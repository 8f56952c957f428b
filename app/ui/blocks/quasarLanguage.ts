import { Lang } from 'quasar'
import english from 'quasar/lang/en-US.js'
import { watch } from 'vue'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'

/** Lets the texts that Quasar brings itself (calendars, tables, clear buttons) follow the language of the app. */
export const followLanguage = () =>
  watch(
    ZvLanguageService.getLanguage,
    async (language) => {
      const texts = language === 'de' ? (await import('quasar/lang/de.js')).default : english
      if (language === ZvLanguageService.getLanguage()) Lang.set(texts as Parameters<typeof Lang.set>[0])
    },
    { immediate: true },
  )
