/** Where most private addresses are. */
const DOMAINS = `gmail.com googlemail.com yahoo.com hotmail.com outlook.com live.com msn.com aol.com icloud.com me.com
  comcast.net verizon.net att.net sbcglobal.net rogers.com btinternet.com sky.com orange.fr wanadoo.fr free.fr libero.it
  bluewin.ch web.de gmx.de gmx.net t-online.de freenet.de bigpond.com xtra.co.nz qq.com 163.com`.split(/\s+/)

/** Providers with a domain in many countries. */
const NAMES = ['yahoo', 'hotmail', 'mail', 'live', 'outlook', 'gmx']
const COUNTRIES =
  /^(com|co|net|org|eu|de|at|ch|li|fr|it|es|be|nl|dk|no|se|ie|gr|cz|hu|ru|us|ca|in|jp|kr|hk|sg|tw|il|nz|au|uk)$/

/** Endings that are often mistyped and that no other ending looks like. */
const ENDINGS = 'com net org info edu gov com.au net.au com.tw co.uk co.nz co.il co.jp'.split(' ')

/** The address that was probably meant when its domain looks like a slip of the finger. */
export function suggestAddress(address: string): string | undefined {
  const [, name, domain] = /^([^@\s]+)@([^@\s]+\.[^@\s]+)$/.exec(address.trim().toLowerCase()) ?? []
  if (!name || !domain || DOMAINS.includes(domain) || isCountryDomain(domain)) return undefined
  const meant = closestTo(domain, DOMAINS, (known) => (known.length < 8 ? 1 : 2)) ?? repaired(domain)
  return meant && `${address.trim().split('@')[0]}@${meant}`
}

function closestTo(text: string, known: string[], allowedSlips: (entry: string) => number) {
  const [closest] = known
    .map((entry) => ({ entry, slips: slipsBetween(text, entry) }))
    .filter(({ entry, slips }) => slips <= allowedSlips(entry))
    .toSorted((a, b) => a.slips - b.slips)
  return closest?.entry
}

/** For domains that aren't known as a whole: a provider's name before a country, or the usual ending after any name. */
function repaired(domain: string) {
  const [provider = '', ...rest] = domain.split('.')
  const ending = rest.join('.')
  const known = closestTo(
    provider,
    NAMES.filter(({ length }) => length > 4),
    () => 1,
  )
  if (known && isCountryDomain(`${known}.${ending}`)) return `${known}.${ending}`
  const meant = ending.length > 2 && !ENDINGS.includes(ending) && closestTo(ending, ENDINGS, () => 1)
  return meant ? `${provider}.${meant}` : undefined
}

function isCountryDomain(domain: string) {
  const [provider = '', ...ending] = domain.split('.')
  return NAMES.includes(provider) && ending.every((part) => COUNTRIES.test(part)) && ending.join() !== 'co'
}

/** How many letters are missing, too many, wrong or swapped with their neighbour. */
function slipsBetween(a: string, b: string) {
  const rows = [Array.from({ length: b.length + 1 }, (_, column) => column)]
  for (let i = 1; i <= a.length; i++) {
    const row = [i]
    for (let j = 1; j <= b.length; j++) {
      const wrong = rows[i - 1]![j - 1]! + Number(a[i - 1] !== b[j - 1])
      const isSwapped = i > 1 && j > 1 && a[i - 1] === b[j - 2] && a[i - 2] === b[j - 1]
      const swapped = isSwapped ? rows[i - 2]![j - 2]! + 1 : Infinity
      row.push(Math.min(wrong, swapped, row[j - 1]! + 1, rows[i - 1]![j]! + 1))
    }
    rows.push(row)
  }
  return rows[a.length]![b.length]!
}
