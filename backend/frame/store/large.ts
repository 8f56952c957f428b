/**
 * Records of which there are so many that looking through all of them after each change would take too long: messages, who
 * has read a post. The Map notes by itself what is put in and taken out. What lies in it is replaced, and can't be changed in
 * place.
 */
export class LargeMap<V> extends Map<string, Readonly<V>> {
  /** What was put in or taken out since all was kept, with what stood there. */
  readonly before = new Map<string, Readonly<V> | undefined>()
  /** All names in their order, from before the first of them was taken out. */
  private order?: string[]
  /** How often changes were undone: what somebody has reckoned from the records may be wrong since. */
  undone = 0
  /** Grows with the Map: to make it anew for each record would take long in a large one. */
  private list?: Readonly<V>[]

  constructor(entries: Iterable<readonly [string, V]> = []) {
    super()
    for (const [name, value] of entries) this.set(name, value)
  }

  /** All records in their order. */
  get records(): readonly Readonly<V>[] {
    return (this.list ??= [...this.values()])
  }

  override set(name: string, value: Readonly<V>) {
    if (!this.before.has(name)) this.before.set(name, this.get(name))
    if (this.has(name)) this.list = undefined
    else this.list?.push(value)
    return super.set(name, freeze(value))
  }

  override delete(name: string) {
    if (!this.has(name)) return false
    this.order ??= [...this.keys()]
    if (!this.before.has(name)) this.before.set(name, this.get(name))
    this.list = undefined
    return super.delete(name)
  }

  override clear() {
    for (const name of this.keys()) this.delete(name)
  }

  /** To be called when all is kept. */
  settle() {
    this.before.clear()
    this.order = undefined
  }

  /** To be called when the changes can't be kept. */
  undo() {
    if (!this.before.size) return
    for (const [name, value] of this.before)
      if (value === undefined) super.delete(name)
      else super.set(name, value)
    for (const name of this.order ?? []) {
      const value = this.get(name)
      if (value === undefined) continue
      super.delete(name)
      super.set(name, value)
    }
    this.undone++
    this.list = undefined
    this.settle()
  }
}

/**
 * Whoever tries to change a part gets an error, in place of a change that isn't kept. Only Sets and Maps can't be closed: they are
 * `ReadonlySet` and `ReadonlyMap` in the types of such records.
 */
function freeze<T>(value: T): T {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value) || ArrayBuffer.isView(value)) return value
  Object.values(value).forEach(freeze)
  return Object.freeze(value)
}
