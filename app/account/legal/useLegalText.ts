/*
 * Loads a legal text of the tenant and offers it as a computed value in the best language
 * available. The answer is stored with all its languages and the choice is made on reading, so the
 * text follows when the language or the tenant's settings change. The caller has to run `load`;
 * until it first succeeds the text is undefined.
 */
import { computed, ref, shallowRef } from 'vue'
import { TenantDataService, type LegalTextByLanguage, type PrivacyTexts } from '@/tenant/TenantDataService'
import { useTenant } from '@/tenant/tenantRecord'
import type { TextKey } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { hasText } from '@/ui/utilities/htmlText'

export type LegalType = 'privacy' | 'terms' | 'legal_notice'
/** The keys of their names. */
export const legalTitles = {
  privacy: 'mysettings.link.label.privacy_policy',
  terms: 'mysettings.link.label.terms_of_service',
  legal_notice: 'mysettings.link.label.legal_notice',
} as const satisfies Record<LegalType, TextKey>
type Answer = LegalTextByLanguage | PrivacyTexts

const loads: Record<LegalType, () => Promise<Answer>> = {
  privacy: () => TenantDataService.getLegalPrivacy(),
  terms: () => TenantDataService.getLegalTerm(),
  legal_notice: () => TenantDataService.getLegalNotice(),
}

/** The text in the language in use, else in the other one. */
function pick(texts: LegalTextByLanguage = {}) {
  const languages = [ZvLanguageService.getLanguage(), ZvLanguageService.getFallbackLanguage()]
  // A text whose markup shows no words counts as missing, so the fallback language gets its turn.
  const language = languages.find((code) => hasText(texts[code]?.value))
  return language === undefined ? undefined : { ...texts[language]!, language }
}

/** The organisation's own privacy policy. Until it has written one, the default text can't be hidden: nobody agrees to nothing. */
export const ownPrivacyIn = ({ extraPrivacy }: PrivacyTexts) => pick(extraPrivacy)

/**
 * An empty answer has neither key and is treated as a plain text with empty content.
 */
const isPrivacy = (answer: Answer): answer is PrivacyTexts => 'defaultPrivacy' in answer || 'extraPrivacy' in answer

/** One of the organisation's legal texts; it follows a change of the language without another request. */
export function useLegalText(type: LegalType) {
  const answer = shallowRef<Answer>()
  const hasFailed = ref(false)
  const tenant = useTenant()

  const text = computed(() => {
    if (!answer.value) return undefined
    if (!isPrivacy(answer.value)) {
      const { value = '', lastModified, language } = pick(answer.value) ?? {}
      return { content: value, lastModified, language }
    }
    const own = ownPrivacyIn(answer.value)
    const standard = own && tenant.value.hideDefaultPrivacy ? undefined : pick(answer.value.defaultPrivacy)
    const parts = [standard, own].filter((part) => part !== undefined)
    // With a German standard text and an English own one the joined content has no single
    // language, so `language` is undefined. The date is that of the own text alone.
    return {
      content: parts.map(({ value }) => value).join(''),
      lastModified: own?.lastModified,
      language: parts.every(({ language }) => language === parts[0]!.language) ? parts[0]?.language : undefined,
    }
  })

  async function load() {
    hasFailed.value = false
    try {
      // Without an answer `{}` is stored, so the text becomes an empty one instead of staying
      // undefined as if nothing had loaded.
      answer.value = (await loads[type]()) ?? {}
    } catch (error) {
      // The earlier answer stays in place, so a failed reload still shows the old text. The error
      // isn't thrown on: callers learn of it from `hasFailed`.
      hasFailed.value = true
      reportFailure(error, `ShowContentController: Error loading the legal text '${type}'`, { tell: true })
    }
  }

  return { text, hasFailed, load }
}
