/*
 * Lays out a message as a list of PDF elements, with a table of images that they refer to by name.
 * The order of the pushes is the order on the page, and empty parts are left out.
 */
import { PdfMakeService, type PdfElement, type PdfImages } from '@/document/pdf/PdfMakeService'

export interface ImportantMessage {
  subject: string
  content: string
  base64ImageUrl?: string
}
export interface Sender {
  displayName: string
  /** Data URLs; what could not be loaded is left out. */
  logo?: string
  picture?: string
}

/** The page that the readers get. */
export function importantMessagePdf(message: ImportantMessage, sender: Sender) {
  const { subject, content, base64ImageUrl } = message
  // The logo appears only above a text, not above a lone subject or picture.
  const hasLogo = Boolean(content && sender.logo)
  const elements: PdfElement[] = []
  if (hasLogo) elements.push({ image: 'logo', fit: [65, 65], alignment: 'center' })
  // A subject is a heading of size 18 above a text, but plain size 12 without one.
  if (subject) elements.push({ text: subject, fontSize: content ? 18 : 12, margin: [0, hasLogo ? 30 : 0, 0, 0] })
  if (content) elements.push({ text: content, fontSize: 12, margin: [0, hasLogo && !subject ? 30 : 20, 0, 40] })
  if (base64ImageUrl)
    elements.push({ image: base64ImageUrl, fit: [380, 450], alignment: 'center', margin: [0, 10, 0, 10] })
  // The name has to match the key in `images` below.
  PdfMakeService.addUser(elements, sender.displayName, sender.picture && 'currentUser', new Date())

  const images: PdfImages = {}
  if (sender.logo) images.logo = sender.logo
  if (sender.picture) images.currentUser = sender.picture
  return { elements, images }
}
