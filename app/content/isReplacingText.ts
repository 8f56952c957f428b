import type { Multilingual } from '@/shell/records'
import { isReplacing } from '@/tenant/mergeChanges'

/** The texts that are given: an empty one is none. */
const given = (texts: Multilingual) => Object.fromEntries(Object.entries(texts).filter(([, text]) => text))

/** For `saveMerged`: whether a text would take the place of one that somebody else has written meanwhile. */
export const isReplacingText =
  <Entry>(textsOf: (entry: Entry) => Multilingual) =>
  (before: Entry, edited: Entry, newest: Entry) =>
    isReplacing(given(textsOf(before)), given(textsOf(edited)), given(textsOf(newest)))
