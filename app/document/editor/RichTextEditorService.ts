import '@/ui/keyboard/editorEvents'
import { appEvents } from '@/shell/events'
import { textNodes } from '@/ui/html/textNodes'
import { withoutCredentials } from '@/ui/html/withoutCredentials'
import { completeUrl } from '@/shell/http/completeUrl'
import { findMarks, markOf, type EmbeddedType } from './imageMarks'

/** Parses without loading or running anything. */
function parse(html: string) {
  const template = document.createElement('template')
  template.innerHTML = html
  return template
}

/** The stored form of what the editor holds: each picture as a mark, and the ids of the pictures in the text's order. */
function replaceImageWithPlaceholder(html: string, embeddedType?: EmbeddedType) {
  const clean = withoutCredentials(html)
  const embeddedGalleryIds: string[] = []
  if (!embeddedType || !/<img/i.test(clean)) return { htmlWithPlaceholder: clean, embeddedGalleryIds }

  const template = parse(clean)
  for (const image of template.content.querySelectorAll('img')) {
    const mark = markOf(image, embeddedType)
    if (!mark) continue
    embeddedGalleryIds.push(mark.galleryId)
    image.replaceWith(mark.text)
  }
  return { htmlWithPlaceholder: template.innerHTML, embeddedGalleryIds }
}

/** A stored text for the editor: in place of the marks stand pictures that load by themselves. */
function replacePlaceholderWithImageAndToken(html: string, embeddedType?: EmbeddedType) {
  if (!embeddedType || !html.includes('{###-')) return html
  const template = parse(html)
  template.content.normalize()
  for (const text of textNodes(template.content)) {
    for (const mark of findMarks(text.data, embeddedType, false).toReversed()) {
      text.splitText(mark.end)
      const image = document.createElement('img')
      image.className = mark.className ?? ''
      image.setAttribute('style', mark.style ?? '')
      image.setAttribute('src', completeUrl(mark.url))
      text.splitText(mark.start).replaceWith(image)
    }
  }
  return template.innerHTML
}

/** Tells the editors that the user is done with them. Pressing a control inside an editor by key doesn't count. */
function areaOutsideEditorClicked(event?: Event) {
  if (event instanceof KeyboardEvent && ['Enter', ' '].includes(event.key)) return
  appEvents.send('area-outside-editor-clicked')
}

export const RichTextEditorService = {
  replaceImageWithPlaceholder,
  replacePlaceholderWithImageAndToken,
  areaOutsideEditorClicked,
  /** Gives the focus to the editor that is on the screen. */
  focusRichTextEditor: () => appEvents.send('focus-rich-text-editor'),
}
