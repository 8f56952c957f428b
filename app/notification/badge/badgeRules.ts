import {
  lineOf,
  newsLists,
  newsSums,
  type BadgeKey,
  type BadgeList,
  type BadgeSummary,
  type BadgeTotals,
  type FormBadgeSums,
  type GroupBadgeSummary,
  type OtherTotals,
  type ServerBadges,
} from '@/shell/Badge'

const sumOf = (counts: number[]) => counts.reduce((sum, count) => sum + count, 0)
export const entriesOf = (badges: ServerBadges | undefined, key: BadgeKey) => badges?.[key]?.values ?? []

/** People expect the number of messages beside a chat; anything else counts once, however often it happens. */
function numberOf(badges: ServerBadges, keys: readonly BadgeKey[]) {
  const lines = keys.flatMap((key) =>
    entriesOf(badges, key).map((entry, index) => (key === 'messageNew' ? index : lineOf(key, entry))),
  )
  return new Set(lines).size
}

/** The news of one kind of wrappers: each sum, all together, and in lists. */
export function summaryOf<Top extends keyof typeof newsSums>(top: Top, badges: ServerBadges) {
  const sums = Object.entries<readonly BadgeKey[]>(newsSums[top]).map(([name, keys]) => [name, numberOf(badges, keys)])
  const lists = Object.entries<readonly BadgeKey[]>(newsLists[top]).map(([name, keys]) => [
    name,
    keys.flatMap((key) => entriesOf(badges, key)),
  ])
  const counts = Object.fromEntries(sums) as Record<string, number>
  return {
    ...counts,
    ...Object.fromEntries(lists),
    sum: sumOf(Object.values(counts)),
    lastModifiedDisplay: badges.lastModifiedDisplay,
  } as BadgeSummary<Top>
}

export const groupSummary = (badges: ServerBadges): GroupBadgeSummary => ({
  ...summaryOf('group', badges),
  // New pictures are missing in `sum`: no look at a tab clears them.
  gallerySum: entriesOf(badges, 'galleryNew').length,
  newGroup: !badges.groupSeen,
})

/**
 * The server's record without its empty lists: an empty list that we hold was emptied here, and the server may not know
 * it yet.
 */
export function withoutEmptyLists(badges: ServerBadges): ServerBadges {
  const isEmptyList = (value: unknown) => typeof value === 'object' && !(value as BadgeList | null)?.values?.length
  return Object.fromEntries(Object.entries(badges).filter(([, value]) => !isEmptyList(value)))
}

/** The record after these lists were emptied here. Lists that aren't held stay away. */
export function withEmptied(badges: ServerBadges, keys: readonly BadgeKey[]): ServerBadges {
  const emptied = keys.filter((key) => badges[key]).map((key) => [key, { ...badges[key], values: [] }])
  return { ...badges, ...Object.fromEntries(emptied) }
}

/** The record after the server has emptied a list. With the new members it takes note that the group was opened. */
export function withReset(badges: ServerBadges, key: BadgeKey): ServerBadges {
  const { [key]: _, ...rest } = badges
  return key === 'memberNew' ? { ...rest, groupSeen: true } : rest
}

/** The entries that weren't there when the held record came. */
export function newlyListed(key: BadgeKey, badges: ServerBadges, held?: ServerBadges) {
  const entries = entriesOf(badges, key)
  const { lastModified } = held?.[key] ?? {}
  if (!lastModified) return entries
  return entries.filter(({ createdAt }) => createdAt && createdAt > lastModified)
}

export interface BadgeSums {
  groups: { newBadgeCountGroups: number; newBadgeCountRapidGroups: number }
  channels?: number
  forms?: FormBadgeSums
  others?: OtherTotals
}

export function totalsOf({ groups, channels = 0, forms, others = {} }: BadgeSums): BadgeTotals {
  const { newBadgeCountForms = 0, newBadgeCountCampaigns = 0, newBadgeCountSurveys = 0 } = forms ?? {}
  return {
    ...others,
    groupBadgeCount: groups.newBadgeCountGroups,
    rapidGroupBadgeCount: groups.newBadgeCountRapidGroups,
    channelBadgeCount: channels,
    formBadgeCount: newBadgeCountForms,
    campaignBadgeCount: newBadgeCountCampaigns,
    surveyBadgeCount: newBadgeCountSurveys,
    allBadgeCount: sumOf([
      groups.newBadgeCountGroups,
      groups.newBadgeCountRapidGroups,
      channels,
      newBadgeCountForms,
      newBadgeCountCampaigns,
      newBadgeCountSurveys,
      forms?.newBadgeCountUnlisted ?? 0,
      ...Object.values(others),
    ]),
  }
}
