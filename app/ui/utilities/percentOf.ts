/** A part in whole per cent. Only nothing is 0 %, and only everything 100 %, however many there are. */
export function percentOf(count: number, all: number) {
  const percent = Math.round((count / all) * 100) || 0
  return count > 0 && count < all ? Math.min(Math.max(percent, 1), 99) : percent
}
