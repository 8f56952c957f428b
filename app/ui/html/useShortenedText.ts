import { computed, shallowRef, watchEffect } from 'vue'
import { ZvHtmlTruncateService } from './ZvHtmlTruncateService'
import { ZvLinkifyService, type EmbeddedTypes } from './ZvLinkifyService'

const SHORT = { characters: 600, lines: 5 }
const MORE = { characters: 10_000, lines: 1000 }

/** A rich text for `UserText`, cut until the reader asks for more; very long ones open in several steps. */
export function useShortenedText(content: () => string, types: () => EmbeddedTypes) {
  const steps = shallowRef(0)
  const html = shallowRef('')

  watchEffect(async (onCleanup) => {
    let isCurrent = true
    onCleanup(() => (isCurrent = false))
    const { embeddedType, embeddedTypeAdditionalForDisplay: additional, isPublicArea } = types()
    const { doLinkifyHtmlAndReplaceImagePlaceholder: prepare } = ZvLinkifyService
    const cut = await ZvHtmlTruncateService.truncate(
      prepare(content(), embeddedType, additional, isPublicArea) ?? '',
      SHORT.characters + steps.value * MORE.characters,
      SHORT.lines + steps.value * MORE.lines,
      ZvHtmlTruncateService.showMoreControl(),
      steps.value > 0,
      ZvHtmlTruncateService.showLessControl(),
    )
    if (isCurrent) html.value = cut
  })

  return {
    html,
    isExpanded: computed(() => steps.value > 0),
    showMore: () => void steps.value++,
    showLess: () => void (steps.value = 0),
  }
}
