import type { Id } from '@/shell/records'

interface Tickets {
  /** Lets an owner check in one guest after another. Only devices have a scanner. */
  scanQrCodeAndCheckIn(group: { id: Id }, eventId: Id): Promise<void>
}

export const TicketService = {} as Tickets
