import { Database, Unavailable } from './Database'

/**
 * What is secret is stored encrypted. The key lies in the database in a form that the browser uses but never hands out,
 * so a copy of the browser's files or of local storage is worth nothing elsewhere.
 */
const KEY = 'secret/key'
const IV_BYTES = 12

/** Browsers offer encryption to https and localhost only. */
export const canSeal = () => Boolean(globalThis.crypto?.subtle)

/** Asked for each time: another tab can have thrown it away. */
async function secretKey() {
  if (!canSeal()) throw new Unavailable('No web encryption for this address')
  const stored = await Database.get(KEY)
  if (stored) return stored.value as CryptoKey
  const created = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt'])
  return (await Database.putIfAbsent({ key: KEY, value: created })).value as CryptoKey
}

export const hasKey = async () => Boolean(await Database.get(KEY))

/** When nothing secret is stored any more. Then nobody can read what the browser's files still hold of it. */
export const throwKeyAway = () => Database.erase(KEY)

export async function seal(text: string) {
  const secret = await secretKey()
  const iv = crypto.getRandomValues(new Uint8Array(IV_BYTES))
  const data = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, secret, new TextEncoder().encode(text))
  return toBase64(iv) + toBase64(new Uint8Array(data))
}

export async function unseal(sealed: string) {
  const secret = await secretKey()
  const bytes = Uint8Array.from(atob(sealed), (character) => character.charCodeAt(0))
  const iv = bytes.subarray(0, IV_BYTES)
  const data = await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, secret, bytes.subarray(IV_BYTES))
  return new TextDecoder().decode(data)
}

// Twelve bytes fill whole groups of four characters, so both parts can stand in one text.
const toBase64 = (bytes: Uint8Array) => btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''))

/** Without encryption a secret lasts as long as its tab: it survives a reload and is gone when the tab closes. */
export const sessionSecrets = {
  get: (name: string) => attempt(() => sessionStorage.getItem(name) ?? undefined),
  set: (name: string, text: string) => attempt(() => sessionStorage.setItem(name, text)),
  remove: (name: string) => attempt(() => sessionStorage.removeItem(name)),
}

function attempt<T>(operation: () => T) {
  try {
    return operation()
  } catch {
    return undefined // forbidden by the browser: memory has to do
  }
}
