/** After so many milliseconds the browser has taken over what it shows or saves. */
const FORGET_AFTER = 60_000

export const toDataUrl = (blob: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error!)
    reader.readAsDataURL(blob)
  })

/** An address that lasts long enough for the browser to open it. */
export function passingAddress(blob: Blob) {
  const address = URL.createObjectURL(blob)
  setTimeout(() => URL.revokeObjectURL(address), FORGET_AFTER)
  return address
}

export function saveInBrowser(blob: Blob, filename: string) {
  Object.assign(document.createElement('a'), { href: passingAddress(blob), download: filename }).click()
}
