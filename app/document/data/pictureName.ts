import type { DocumentMetadata } from './DocumentMetadata'

/** How cameras, phones and messengers name pictures, in the languages of the app. */
const MADE_UP =
  /^(?:img|image|images|mvimg|pxl|dsc|dscn|dscf|dcim|pic|picture|photo|foto|bild|screenshot|bildschirmfoto|screen|shot|whatsapp|signal|telegram|received|unnamed|unbenannt|untitled|download|scan|edited|bearbeitet|copy|kopie|from|vom|jpeg|jpg|png|heic|webp)$/i
const ID = /^[\da-f-]{16,}$/i
/** Short ones stand between dates; signs of other scripts are words by themselves. */
const isWord = (part: string) => (part.length > 2 || /[^\p{ASCII}]/u.test(part)) && !MADE_UP.test(part)

/** What a picture is called for those who don't see it: its caption, else the name of its file where that says something. */
export function nameOfPicture({ comment, filename = '' }: Pick<DocumentMetadata, 'comment' | 'filename'>) {
  if (comment?.trim()) return comment.trim()
  const name = filename.replace(/\.[^.]*$/, '')
  return !ID.test(name) && name.split(/\P{L}+/u).some(isWord) ? name : undefined
}
