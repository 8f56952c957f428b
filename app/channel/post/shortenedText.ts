/*
 * Cuts the HTML of a post to a first length and cuts it anew when its content or the number of
 * opened steps changes.
 */
import { computed, shallowRef, watchEffect } from 'vue'
import { ZvHtmlTruncateService } from '@/ui/html/ZvHtmlTruncateService'
import { ZvLinkifyService } from '@/ui/html/ZvLinkifyService'

const SHORT = { characters: 600, lines: 5 }
const MORE = { characters: 10_000, lines: 1000 }

/** The text of a post, cut until the reader asks for more; very long ones open in several steps. */
export function useShortenedText(content: () => string, isPublicArea = false) {
  const steps = shallowRef(0)
  const html = shallowRef('')

  watchEffect(async (onCleanup) => {
    // Cutting takes time: a run that a newer one has replaced must not put its late result over
    // the newer text.
    let isCurrent = true
    onCleanup(() => (isCurrent = false))
    const type = 'embedded-type-channel'
    const full = ZvLinkifyService.doLinkifyHtmlAndReplaceImagePlaceholder(content(), type, undefined, isPublicArea)
    // Step 0 allows 600 characters and 5 lines, step 1 10,600 and 1005. `steps` is read before the
    // await suspends; a first read after it would not be tracked.
    const cut = await ZvHtmlTruncateService.truncate(
      full ?? '',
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
