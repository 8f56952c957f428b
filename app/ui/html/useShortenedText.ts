import { computed, shallowRef, watchEffect } from 'vue'
import { isPrinting } from '../utilities/printing'
import { beginningOf } from './beginningOf'
import { ZvHtmlTruncateService } from './ZvHtmlTruncateService'
import { ZvLinkifyService, type EmbeddedTypes } from './ZvLinkifyService'

/** `room`: far more than the characters and lines take, so that the rest needn't be read (`beginningOf`). */
const SHORT = { characters: 600, lines: 5, room: 6000 }
const MORE = { characters: 10_000, lines: 1000, room: 60_000 }

/** A rich text for `UserText`, cut until the reader asks for more, but for paper; very long ones open in several steps. */
export function useShortenedText(content: () => string, types: () => EmbeddedTypes) {
  const steps = shallowRef(0)
  const html = shallowRef('')

  watchEffect(async (onCleanup) => {
    let isCurrent = true
    onCleanup(() => (isCurrent = false))
    const { embeddedType, embeddedTypeAdditionalForDisplay: additional, isPublicArea } = types()
    const { doLinkifyHtmlAndReplaceImagePlaceholder: prepare } = ZvLinkifyService
    const whole = content() ?? ''
    if (isPrinting.value) {
      html.value = prepare(whole, embeddedType, additional, isPublicArea) ?? ''
      return
    }
    const beginning = beginningOf(whole, SHORT.room + steps.value * MORE.room)
    const more = ZvHtmlTruncateService.showMoreControl()
    const prepared = prepare(beginning, embeddedType, additional, isPublicArea) ?? ''
    const cut = await ZvHtmlTruncateService.truncate(
      beginning.length < whole.length ? prepared + more : prepared,
      SHORT.characters + steps.value * MORE.characters,
      SHORT.lines + steps.value * MORE.lines,
      more,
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
