/** What is kept of a part: the text of a record, or the kind of a folder. */
export type Row = [path: string, text: string]

export interface Change {
  path: string
  /** Without one the part is gone, with all that lay in it. */
  text?: string
  /** The records in whose place it comes. */
  was: string[]
  /** To be called once it is kept … */
  settle(): void
  /** … or if it can't be. */
  undo(): void
}

/** A name as a part of a path. */
export const escaped = (name: string) => name.replace(/[%/#\0]/g, encodeURIComponent)
