/** What a file's name says about its person: the text behind the last marker, without the ending. */
export function identifierIn(documentName: string, marker: string) {
  const name = documentName.replace(/\.[^.]*$/, '')
  const place = name.lastIndexOf(marker)
  return place < 0 ? '' : name.slice(marker ? place + marker.length : 0)
}
