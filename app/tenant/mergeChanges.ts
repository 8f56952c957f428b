import { is } from 'quasar'
import { isList, mergeLists, rebaseList } from './mergeLists'
import { changesOf } from './tenantChanges'

/** A date or a period that two people have changed isn't mixed: it would be one that neither has chosen. */
const isWhole = (value: object) => 'year' in value || 'end' in value

/** The record without the languages that were taken off: their keys would still stand for empty texts. */
const present = <T extends object>(record: T) =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T

/**
 * The server takes a record as a whole. It gets the newest one with what was edited, so that nobody undoes others' changes:
 * value by value, the texts language by language, and in lists what either has added, changed or taken off.
 */
export function mergeRecords<T extends object>(before: T, edited: T, newest: T): T {
  const changes = changesOf(before, edited)
  for (const key of Object.keys(changes) as (keyof T)[]) {
    const [old, own, now] = [before[key], edited[key], newest[key]]
    const [oldList, oldFields]: unknown[] = [old ?? [], old ?? {}]
    if (isList(oldList) && Array.isArray(own) && isList(now))
      changes[key] = mergeLists(oldList, own, now, mergeRecords) as T[typeof key]
    else if (is.object(oldFields) && is.object(own) && is.object(now) && !isWhole(own))
      changes[key] = present(mergeRecords<object>(oldFields, own, now)) as T[typeof key]
  }
  return { ...newest, ...changes }
}

/** Whether a value would take the place of one that somebody else has written meanwhile. */
export const isReplacing = <T extends object>(before: T, edited: T, newest: T) =>
  (Object.keys(changesOf(before, edited)) as (keyof T)[]).some(
    (key) => ![before[key], edited[key]].includes(newest[key]),
  )

/** Fields with what people write about a record: one text, or one for each language. */
const TEXTS = ['name', 'names', 'title', 'description', 'descriptions']

/** The texts that are given: an empty one is none. */
const textsOf = (record: object) =>
  Object.fromEntries(
    TEXTS.flatMap((name) => {
      const value = (record as Record<string, unknown>)[name]
      const texts = Object.entries(is.object(value) ? value : { '': value })
      return texts.filter(([, text]) => text).map(([language, text]) => [`${name} ${language}`, text])
    }),
  )

/** Whether the title or description that somebody else has written meanwhile would be lost. */
export const isReplacingText = (before: object, edited: object, newest: object) =>
  isReplacing(textsOf(before), textsOf(edited), textsOf(newest))

/**
 * What an edited record is based on once it was merged with the newest one: its lists hold what others have put there,
 * which isn't a change of this user's when they take it off again.
 */
export function rebaseLists<T>(before: T, newest: T): T {
  if (isList(before) && isList(newest)) return rebaseList(before, newest, rebaseLists) as T
  if (!is.object(before) || !is.object(newest)) return before
  return Object.fromEntries(
    Object.entries(before).map(([key, value]) => [key, rebaseLists(value, newest[key as keyof T] as typeof value)]),
  ) as T
}
