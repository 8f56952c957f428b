import type { GroupWrapper } from '@/group/GroupWrapper'

/** Newest activity first; things that were never active keep their order at the end. */
export const byActivity = (wrappers: readonly GroupWrapper[]) =>
  wrappers
    .map((wrapper) => ({ wrapper, date: wrapper.newestBadgeDate ?? '' }))
    .sort((a, b) => (a.date === b.date ? 0 : a.date < b.date ? 1 : -1))
    .map(({ wrapper }) => wrapper)

export function matching(wrappers: readonly GroupWrapper[], text: string) {
  const wanted = text.trim().toLowerCase()
  return wrappers.filter(({ displayName }) => displayName.toLowerCase().includes(wanted))
}
