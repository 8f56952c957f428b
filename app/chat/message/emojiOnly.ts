/** Characters that are an emoji by themselves, beside all those that take two code units. */
const SIGNS =
  '\\u2700-\\u27bf\\u2600-\\u26ff\\u2190-\\u21ff\\u23e9-\\u23f3\\u23f8-\\u23fa\\u25aa\\u25ab\\u25fb-\\u25fe' +
  '\\u00a9\\u00ae\\u203c\\u2049\\u2122\\u2139\\u231a\\u231b\\u2328\\u23cf\\u24c2\\u25b6\\u25c0\\u2934\\u2935' +
  '\\u2b05-\\u2b07\\u2b1b\\u2b1c\\u2b50\\u2b55\\u3030\\u303d\\u3297\\u3299'
const FLAG = '(?:\\ud83c[\\udde6-\\uddff]){2}'
const KEYCAP = '[#-9]\\ufe0f?\\u20e3'
const SKIN = '\\ud83c[\\udffb-\\udfff]'
const SINGLE = `(?:${FLAG}|[\\ud800-\\udbff][\\udc00-\\udfff]|[${SIGNS}]|${KEYCAP})\\ufe0f?(?:${SKIN})?`
/** A family or a profession is several signs that are drawn as one. */
const EMOJI = `${SINGLE}(?:\\u200d${SINGLE})*`
const LONGEST = 200
const FEW_EMOJI = new RegExp(`^(?:${EMOJI}){1,3}[^${SIGNS}]?$`)

/** Whether the first paragraph of a message is one to three emoji, which are shown large. */
export function beginsWithFewEmoji(html: string) {
  const [, begun = ''] = html.split(/<p\b[^<>]*>/i, 2)
  const end = begun.search(/<\/p>/i)
  return end > 0 && end < LONGEST && FEW_EMOJI.test(begun.slice(0, end))
}
