/**
 * Records of which there are so many that looking through all of them after each change would take too long. The Map notes
 * by itself what is put in and taken out; so what lies in it is replaced, and never changed in place.
 */
export class LargeMap<V> extends Map<string, Readonly<V>> {
  /** What has been replaced since the last change was kept, with what stood there. */
  readonly replaced = new Map<string, Readonly<V> | undefined>()

  constructor(entries: Iterable<readonly [string, Readonly<V>]> = []) {
    super()
    for (const [name, value] of entries) this.set(name, value)
  }

  override set(name: string, value: Readonly<V>) {
    this.note(name)
    return super.set(name, value)
  }

  override delete(name: string) {
    this.note(name)
    return super.delete(name)
  }

  override clear() {
    for (const name of this.keys()) this.note(name)
    super.clear()
  }

  private note(name: string) {
    if (!this.replaced.has(name)) this.replaced.set(name, this.get(name))
  }

  settle(name: string) {
    this.replaced.delete(name)
  }

  undo(name: string) {
    const before = this.replaced.get(name)
    if (before === undefined) super.delete(name)
    else super.set(name, before)
    this.replaced.delete(name)
  }
}
