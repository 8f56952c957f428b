/**
 * Pictures that were put into a text from this device. The editor shows them from memory at once, under a passing address;
 * what leaves the editor has the stored picture's address as soon as there is one.
 */
const uploads = new Map<string, { address?: string }>()

export const pictureUploads = {
  /** Safari has an address already for a picture that came with a pasted text. */
  add(picture: File | string) {
    const passing = typeof picture === 'string' ? picture : URL.createObjectURL(picture)
    uploads.set(passing, {})
    return passing
  },
  finish(passing: string, address: string) {
    uploads.set(passing, { address })
  },
  /** Frees a picture that will not be shown any more. */
  forget(passing: string) {
    URL.revokeObjectURL(passing)
    uploads.delete(passing)
  },
  isRunning: (source: string) => uploads.has(source) && !uploads.get(source)!.address,
  /** The address of the stored picture; while there is none, the passing one, which no stored text may hold. */
  addressOf: (source: string) => uploads.get(source)?.address ?? source,
}
