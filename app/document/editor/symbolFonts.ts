import { textNodes } from '@/ui/html/textNodes'

/** Fonts that draw a sign for each letter. Word still takes them for what it makes of ":-)" and "-->". */
const FONTS: Record<string, [letters: string, signs: string]> = {
  wingdings: ['JKLßàáâçèéêïðóüûþýoqx¨n§lØv(*«', '🙂😐🙁←→↑↓⇐⇒⇑⇓⇦⇨⇔✓✗☑☒☐☐☒☐■▪●➢❖☎✉★'],
  'wingdings 2': ['PORQST£', '✓✗☑☒☒☒☐'],
  webdings: ['ar', '✓✗'],
  symbol: [
    'abcdefghijklmnopqrstuvwxyzABCDEFGHIKLMNOPQRSTUWXYZ®¬­¯«ÞÜÛ·£³¹»¥´¸Öå¢²',
    'αβχδεφγηιϕκλμνοπθρστυϖωξψζΑΒΧΔΕΦΓΗΙΚΛΜΝΟΠΘΡΣΤΥΩΞΨΖ→←↑↓↔⇒⇐⇔•≤≥≠≈∞×÷√∑′″',
  ],
}

const signs = new Map(
  Object.entries(FONTS).map(([font, [letters, drawn]]) => {
    const all = [...drawn]
    return [font, new Map([...letters].map((letter, index) => [letter, all[index]!]))]
  }),
)

/** The font in which an element shows its letters, as far as the markup says. */
function fontOf(element: HTMLElement | null): string {
  if (!element) return ''
  const own = element.style.fontFamily || element.getAttribute('face')
  return own ? own.split(',')[0]!.replaceAll(/["']/g, '').trim().toLowerCase() : fontOf(element.parentElement)
}

/** Puts signs in place of letters that only an office's font draws as such: a smile would be a "J", an arrow an "à". */
export function readSymbols(content: HTMLElement) {
  for (const text of textNodes(content)) {
    const drawn = signs.get(fontOf(text.parentElement))
    if (drawn) text.data = Array.from(text.data, (letter) => drawn.get(letter) ?? letter).join('')
  }
}
