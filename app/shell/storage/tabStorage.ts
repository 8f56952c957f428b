/** What a tab keeps for itself, over a reload and while it shows another page. */
export const tabStorage = {
  read<T>(key: string): T | undefined {
    try {
      return JSON.parse(sessionStorage.getItem(key) ?? 'null') ?? undefined
    } catch {
      return undefined // forbidden by the browser
    }
  },
  write(key: string, value?: object) {
    try {
      if (value) sessionStorage.setItem(key, JSON.stringify(value))
      else sessionStorage.removeItem(key)
    } catch {
      // forbidden by the browser
    }
  },
}
