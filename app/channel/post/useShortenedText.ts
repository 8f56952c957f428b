import { useShortenedText as useText } from '@/ui/html/useShortenedText'

/** The text of a post, cut until the reader asks for more. */
export const useShortenedText = (content: () => string, isPublicArea = false) =>
  useText(content, () => ({ embeddedType: 'embedded-type-channel', isPublicArea }))
