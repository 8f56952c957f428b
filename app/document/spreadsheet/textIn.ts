import { refuseLineAt } from './sheet'

/** The encodings with two bytes a letter. Most files begin with a mark, all others with a title in plain letters. */
function wideEncodingOf([first = 0, second = 0]: Uint8Array) {
  if ((first === 0xff && second === 0xfe) || (first >= 32 && second === 0)) return 'utf-16le'
  if ((first === 0xfe && second === 0xff) || (first === 0 && second >= 32)) return 'utf-16be'
  return undefined
}

/** Old Macs end their lines by another sign, and have all their letters below the place where Windows' own begin. */
const isOfOldMac = (bytes: Uint8Array) => !bytes.some((byte) => byte === 10 || byte >= 0xc0)

/**
 * The text in a file; nothing when it holds none. Text files begin with a mark or say nothing of their encoding, and
 * older programs write in that of their system.
 */
export function textIn(bytes: Uint8Array) {
  const wide = wideEncodingOf(bytes)
  if (wide) return new TextDecoder(wide).decode(bytes)
  if (bytes.subarray(0, 1000).some((byte) => byte < 9)) return undefined
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    const text = new TextDecoder().decode(bytes)
    // Its other letters can be read: this one was cut, or comes from another file.
    if (/[À-ž]/.test(text)) refuseLineAt(text, text.indexOf('\uFFFD'), 'letters')
    return new TextDecoder(isOfOldMac(bytes) ? 'macintosh' : 'windows-1252').decode(bytes)
  }
}
