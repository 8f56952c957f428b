import { refuseLineAt } from './sheet'

/** The encodings with two bytes a letter. Most files begin with a mark, all others with a title in plain letters. */
function wideEncodingOf([first = 0, second = 0]: Uint8Array) {
  if ((first === 0xff && second === 0xfe) || (first >= 32 && second === 0)) return 'utf-16le'
  if ((first === 0xfe && second === 0xff) || (first === 0 && second >= 32)) return 'utf-16be'
  return undefined
}

/** What follows a lost byte there: line ends with their bytes the other way round, and half a letter at the end. */
const TORN = /\u0A00|\u0D00|\uFFFD/

/** "Müller", "Käthe" and "Weiß" of a Mac, read in the encoding of Windows. */
const OF_MAC = /\p{L}[ŠŽŸ](?=\p{Ll})|\p{Ll}([ŠŽŸ]|§(?! ?\d))/u
/** A capital within a word: "Müller" of MS-DOS in the encoding of Macs. */
const CAPITAL_WITHIN = /\p{Ll}[À-ÖØ-Þ]|\p{L}[À-ÖØ-Þ](?=\p{Ll})/u

/**
 * The text of a Mac, whose Excel still writes in their own encoding; nothing when it comes from elsewhere. Macs have their letters
 * below the place where Windows' own begin: only a few lie between their "«" and "’", and the "€". Old ones end their lines by
 * another sign.
 */
function macTextIn(bytes: Uint8Array, asWindows: string) {
  if (bytes.some((byte) => (byte >= 0xc0 && byte < 0xc7) || (byte > 0xd5 && byte !== 0xdb))) return undefined
  const text = new TextDecoder('macintosh').decode(bytes)
  return !bytes.includes(10) || (OF_MAC.test(asWindows) && !CAPITAL_WITHIN.test(text)) ? text : undefined
}

/** The encodings of Windows by the languages of their countries. All others have 1252. */
const LANGUAGES = {
  1250: 'bs cs hr hu pl ro sk sl sq',
  1251: 'be bg mk ru sr uk',
  1253: 'el',
  1254: 'az tr',
  1255: 'he',
  1256: 'ar fa',
  1257: 'et lt lv',
  1258: 'vi',
}

/** The encoding of the user's country, from where most files come. English is spoken everywhere. */
function encodingHere() {
  const language = navigator.languages.map((name) => name.slice(0, 2)).find((name) => name !== 'en') ?? 'en'
  return `windows-${Object.entries(LANGUAGES).find(([, languages]) => languages.includes(language))?.[0] ?? 1252}`
}

/**
 * What no text has that is read in its own encoding. A quotation mark can also close in a word what another one has opened,
 * and somebody who only tries things out types "äöüß".
 */
const STRAY = new RegExp(
  [
    /[\x80-\x9F\uFFFDˇ˘˙˛˝]/u,
    // "Müller" in the encoding of Russia, and "Иван" in the Western one.
    /[a-z]{2}[Ͱ-ۿ]|[Ͱ-ۿ][a-z]{2}|(?<!\p{L})(?![ÄÖÜßàäçèéöùü]{4})[À-ÿ]{4}/u,
    // "Köln" of MS-DOS is "K”ln", and "Wałęsa" of Polish Windows "Wa³êsa".
    /™(?=\p{Ll})|\p{L}(?<![“”„][^;,\t|"\r\n]*)”(?=\p{Ll})/u,
    /\p{L}(?!„[^;,\t|"\r\n]*“|‚[^;,\t|"\r\n]*‘)[‚„‡ˆ¤¢¡¹³¼¾ƒ£](?=\p{Ll})|\p{L}[‚„](?=[;,\t|"\r\n]|$)/u,
  ]
    .map(({ source }) => source)
    .join('|'),
  'u',
)

/** Its letters from 128 on. Where it has "?", the file can also come from another country. */
const DOS_LETTERS = 'Çüéâäàåçêëèïî?Ä?ÉæÆôöòûùÿÖÜø£?×ƒáíóúñÑªº'
const dosLetter = (byte: number) => (byte === 0xe1 ? 'ß' : (DOS_LETTERS[byte - 128] ?? '?'))

/** A text of MS-DOS, which Excel still writes; nothing when it has letters of another encoding. */
function dosTextIn(bytes: Uint8Array) {
  if (bytes.some((byte) => byte >= 128 && dosLetter(byte) === '?')) return undefined
  return Array.from(bytes, (byte) => (byte < 128 ? String.fromCharCode(byte) : dosLetter(byte))).join('')
}

/**
 * The text in a file; nothing when it holds none. Text files begin with a mark or say nothing of their encoding, and
 * older programs write in that of their system.
 */
export function textIn(bytes: Uint8Array) {
  const wide = wideEncodingOf(bytes)
  if (wide) return whole(new TextDecoder(wide).decode(bytes), TORN)
  if (bytes.subarray(0, 1000).some((byte) => byte < 9)) return undefined
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    // Where the mark stands, or other letters can be read, this one was cut or comes from another file.
    const text = new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes)
    if (/[À-ž\uFEFF]|[^\0-\x7F\uFFFD]{2}/.test(text)) whole(text, /\uFFFD/)
    // As a stream, since Node, where tests run, otherwise doesn't know its quotation marks.
    const texts = [encodingHere(), 'windows-1252'].map((name) => new TextDecoder(name).decode(bytes, { stream: true }))
    const written = macTextIn(bytes, texts[0]!) ?? texts.find((text) => !STRAY.test(text)) ?? dosTextIn(bytes)
    return written ?? whole(texts[1]!, STRAY)
  }
}

/** Refuses a text for the first letter that can't be right. */
function whole(text: string, wrong: RegExp) {
  const place = text.search(wrong)
  return place < 0 ? text : refuseLineAt(text, place, 'letters')
}
