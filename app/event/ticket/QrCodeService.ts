import { qrScanner } from '@/device/qrScanner'
import type { Id } from '@/shell/records'

interface Ticket {
  eventId: Id
  userId: Id
}

/** The text in a ticket's code. Its form is fixed: printed tickets and the server know it. */
const generateQrCodeContent = (eventId: Id, userId: Id) => `${eventId}_${userId}`

/** Lets the camera read a ticket: nothing after a cancel, "not_valid" when the code is something else. */
async function scanEventQrCode(): Promise<Ticket | 'not_valid' | undefined> {
  const text = await qrScanner.scan()
  if (text === undefined) return undefined
  const [eventId, userId, ...rest] = text.split('_')
  return eventId && userId && !rest.length ? { eventId, userId } : 'not_valid'
}

/** The code on a ticket. */
export const QrCodeService = { generateQrCodeContent, scanEventQrCode }
