import type { Id } from '@/shell/records'

const generateQrCodeContent = (eventId: Id, userId: Id) => `${eventId}_${userId}`

/** The code on a ticket. */
export const QrCodeService = { generateQrCodeContent }
