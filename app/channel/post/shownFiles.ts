import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { newestFirst } from '@/document/list/arrange'
import type { Article } from '../data/Channel'

/** A post's files as they stand below it. Those of older posts were put there from the newest to the first. */
export const shownFiles = ({ filesInOrder }: Article, documents: DocumentMetadata[] = []) =>
  filesInOrder ? documents : newestFirst(documents)
