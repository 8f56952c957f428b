import { computed, shallowRef, watchEffect } from 'vue'
import { isPrinting } from '../utilities/printing'
import { beginningOf } from './beginningOf'
import { ZvHtmlTruncateService } from './ZvHtmlTruncateService'
import { ZvLinkifyService, type EmbeddedPictures } from './ZvLinkifyService'

/** `room`: far more than the characters and lines take, so that the rest needn't be read (`beginningOf`). */
const SHORT = { characters: 600, lines: 5, room: 6000 }
const MORE = { characters: 10_000, lines: 1000, room: 60_000 }

/** A rich text for `UserText`, cut until the reader asks for more, but for paper; very long ones open in several steps. */
export function useShortenedText(content: () => string, pictures: () => EmbeddedPictures) {
  const steps = shallowRef(0)
  const html = shallowRef('')

  watchEffect(async (onCleanup) => {
    let isCurrent = true
    onCleanup(() => (isCurrent = false))
    const prepare = (text: string) => ZvLinkifyService.doLinkifyHtmlAndReplaceImagePlaceholder(text, pictures())
    const whole = content() ?? ''
    if (isPrinting.value) {
      html.value = prepare(whole)
      return
    }
    const beginning = beginningOf(whole, SHORT.room + steps.value * MORE.room)
    const more = ZvHtmlTruncateService.showMoreControl()
    const prepared = prepare(beginning)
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
