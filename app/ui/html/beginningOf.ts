/** As much as this many letters costs an element, a line or an address. */
const COST = 30
/** These take browsers, or their readers, three times as long. */
const SLOW = /^(\n|<(br|li|img)\b)/i

/** Of a cut text the last word is dropped: half an address would link to somewhere else. */
const HALF_WORD = /\s\S*$/
const LONGEST_WORD = 200

/**
 * As much of a text or markup as can be drawn in a moment: 100,000 line breaks or links would hold the whole app up. Browsers
 * close what is open at the end.
 */
export function beginningOf(text: string, room: number, cost = COST) {
  if (text.length * cost <= room) return text
  let left = room
  let end = 0
  for (const { 0: sign, index } of text.matchAll(/<[^<>]*>?|\n|[.:@](?=\S)/g)) {
    const ownCost = SLOW.test(sign) ? 3 * cost : cost
    left -= index - end + ownCost
    if (left < 0) return cut(text, Math.min(index, index + left + ownCost))
    end = index + sign.length
  }
  return text.length - end <= left ? text : cut(text, end + left)
}

function cut(text: string, end: number) {
  const start = Math.max(0, end - LONGEST_WORD)
  const last = text.slice(start, end)
  return text.slice(0, start) + last.replace(/[\uD800-\uDBFF]$/, '').replace(HALF_WORD, '')
}
