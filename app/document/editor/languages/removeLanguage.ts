import { is } from 'quasar'

/** Takes a language off everything that a record says in several ones. */
export function removeLanguage(record: object, language: string) {
  for (const texts of Object.values(record)) if (is.object(texts)) delete texts[language]
}
