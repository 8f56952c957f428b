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
      sessionStorage.removeItem(key) // what is old would else stay when there is no room
      if (value) sessionStorage.setItem(key, JSON.stringify(value))
    } catch {
      // forbidden by the browser, or full
    }
  },
}
