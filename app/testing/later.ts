/** An answer that comes when the test says so: a mock gives `promise`, the test calls `resolve` or `reject`. */
export function later<T = void>() {
  let resolve!: (value: T) => void
  let reject!: (reason: unknown) => void
  const promise = new Promise<T>((...ways) => ([resolve, reject] = ways))
  return { promise, resolve, reject }
}
