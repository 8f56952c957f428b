import { finderOf, searchable } from '@/ui/utilities/findText'
import type { DocumentMetadata } from '../data/DocumentMetadata'

/** Names in the order in which people look for them: without accents, word by word. */
export const nameKey = (name = '') =>
  name
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/(\p{Ll})(?=\p{Lu})|(\p{L})(?=\d)|(\d)(?=\p{L})/gu, '$& ')
    .toLowerCase()
    .split(/[^\p{L}\d]+/u)
    .filter(Boolean)
    .join(' ')

export function byName(documents: DocumentMetadata[]) {
  const keyed = documents.map((document) => ({ document, key: nameKey(document.filenameWithoutExtension) }))
  return keyed.sort((a, b) => a.key.localeCompare(b.key, undefined, { numeric: true })).map(({ document }) => document)
}

/** A document without a date has only just been announced. */
const timeOf = ({ uploadAt }: DocumentMetadata) => (uploadAt ? Date.parse(uploadAt) : Infinity)
export const newestFirst = (documents: DocumentMetadata[]) => documents.toSorted((a, b) => timeOf(b) - timeOf(a) || 0)

export interface Arrangement {
  sortVideoAndImageAtTheTop?: boolean
  showActionSheetForVideos?: boolean
}

/** The pictures and videos of the grid, in the order in which they come, and the files below it. Without a grid all are files. */
export function arrange(
  documents: DocumentMetadata[],
  { sortVideoAndImageAtTheTop, showActionSheetForVideos }: Arrangement,
) {
  if (!sortVideoAndImageAtTheTop) return { media: [], files: newestFirst(documents) }
  const isVideo = ({ category }: DocumentMetadata) => category === 'video' && !showActionSheetForVideos
  const videos = documents.filter(isVideo)
  const images = documents.filter(({ isImage }) => isImage)
  const files = documents.filter((document) => !isVideo(document) && !document.isImage)
  return { media: [...videos, ...images], files: byName(files) }
}

/** How many tiles a short grid has: room for one picture stays beside the videos. */
export function tileLimit(media: DocumentMetadata[], screenWidth: number) {
  const limit = screenWidth >= 754 ? 4 : 3
  const videos = media.filter(({ category }) => category === 'video').length
  return videos >= limit ? videos + 1 : limit
}

/** Finds documents by words of their names. One that is still to come has only a text in place of its name. */
export function nameFilter(text = '') {
  const isFound = finderOf(text)
  return ({ filename, filenameWithoutExtension }: DocumentMetadata) =>
    isFound(searchable(filename || filenameWithoutExtension))
}
