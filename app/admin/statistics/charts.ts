/*
 * Turns the daily reports of a period into the line charts of the statistics screens. The days
 * without a report at the start of the period are filled in first, and labels and curves are then
 * read from that one list, so the value at an index belongs to the label at the same index. Sums
 * and moving averages are built from finished curves and rely on this equal length. Names are
 * translated while the charts are made, so a new language needs a new call.
 */
import { dayjs } from '@/shell/languages/dates'
import { t, type KeyUnder } from '@/shell/languages/texts'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import { isSwitchedOff, type Part } from '@/tenant/inUse'
import type { ChartLine } from '@/ui/chart/LineChart.vue'
import type { Period } from './period'
import type { StatisticDay } from './StatisticReport'

export interface StatisticChart {
  /** The names of the days. */
  labels: string[]
  /**
   * Each line holds one value per label, in the same order.
   */
  lines: ChartLine[]
}

/** For each day the average around it, over at least 17 days where there are as many. */
export function movingAverage(values: number[]) {
  // Days on either side: 8 up to 80 values, a tenth of the length beyond that. For 366 values it
  // is 36.6, and the rounding is left to the slice.
  const half = Math.max(8, values.length / 10)
  return values.map((_, index) => {
    // The window is cut off at the ends of the list rather than padded, and divided by its real
    // length. Day 100 of 366 takes the slice from 63 up to but not including 137, so days 63 to
    // 136. The day itself is always inside, so the divisor is at least 1.
    const around = values.slice(Math.floor(Math.max(0, index - half)), Math.floor(index + half + 1))
    return around.reduce((sum, value) => sum + value, 0) / around.length
  })
}

/** The reported days, and before them those of the period on which there was no report yet. */
function daysOf(reported: StatisticDay[], { start, end }: Pick<Period, 'start' | 'end'>): StatisticDay[] {
  // A period's start can carry a time of day. Counting from midnight matters because `diff` drops
  // fractions: from 15:00 on March 28 to midnight on March 31 would be 2 days instead of 3.
  const firstEmpty = start.startOf('day')
  // Without any report the count runs to the day after the end, so that the last day gets its zero
  // too.
  const next = reported[0] ? dayjs(reported[0].date) : end.add(1, 'day')
  // A first report on or before the start would give zero or less; then nothing is put in front.
  const count = Math.max(0, next.startOf('day').diff(firstEmpty, 'day'))
  const empty = Array.from({ length: count }, (_, index) => ({
    date: firstEmpty.add(index, 'day').format('YYYY-MM-DD'),
  }))
  // The order is kept as it comes, so the reports must be sorted with the earliest first.
  return [...empty, ...reported]
}

/** The curves that the screens draw. */
export function chartsOf(reported: StatisticDay[], period: Pick<Period, 'start' | 'end'>) {
  const days = daysOf(reported, period)
  const labels = days.map(({ date }) => ZvDateFormatService.formatDayOfMonth(date))
  const chart = (...lines: ChartLine[]): StatisticChart => ({ labels, lines })
  const name = (key: KeyUnder<'app-admin-statistics'>) => t(`app-admin-statistics.${key}`)
  // A part that a report lacks counts as 0, which keeps the curve as long as the labels.
  const line = (key: KeyUnder<'app-admin-statistics'>, read: (day: StatisticDay) => number | undefined): ChartLine => ({
    name: name(key),
    values: days.map((day) => read(day) ?? 0),
  })
  // Takes a finished curve and names the result after it; a chart that wants another name
  // overrides it after spreading.
  const average = ({ name: of, values }: ChartLine): ChartLine => ({
    name: `${of} ${t('common.label.moving_average')}`,
    values: movingAverage(values),
    isAverage: true,
  })
  // Adds the curves day by day. The parts must come from the same `days`, or `values[index]` would
  // be undefined and the sum NaN.
  const sum = (key: KeyUnder<'app-admin-statistics'>, ...parts: ChartLine[]): ChartLine => ({
    name: name(key),
    values: days.map((_, index) => parts.reduce((total, { values }) => total + values[index]!, 0)),
  })

  // Spread into a chart, the empty list leaves the curve out altogether instead of drawing it at
  // zero.
  const ofPart = (part: Part, ...lines: ChartLine[]) => (isSwitchedOff(part) ? [] : lines)

  const activeUsers = line('user.label.active-users-per-day', ({ userSummary }) => userSummary?.activeCount)
  const reads = line('communication.label.channel-reads.new-reads', ({ channelSummary }) => channelSummary?.readCount)
  // Held in variables because text and voice are needed twice, as curves of their own and in the
  // sum of all messages.
  const [texts, voices, documents, images] = [
    line('collaboration.label.chat-messages.text-messages', ({ messageSummary }) => messageSummary?.textSentCount),
    line('collaboration.label.chat-messages.voice-messages', ({ messageSummary }) => messageSummary?.voiceSentCount),
    line('collaboration.label.chat-messages.document-messages', ({ messageSummary }) => messageSummary?.docSentCount),
    line('collaboration.label.chat-messages.image-messages', ({ messageSummary }) => messageSummary?.imageSentCount),
  ] as const
  const withDate = line('collaboration.label.events.finalized-events', (day) => day.eventSummary?.fixPublishedCount)
  const withPoll = line('collaboration.label.events.poll-events', (day) => day.eventSummary?.pollPublishedCount)

  return {
    activeUsersChart: chart(activeUsers, {
      ...average(activeUsers),
      name: name('user.label.active-users-moving-average'),
    }),
    userChart: chart(
      line('user.label.user.newly-registered-users', ({ userSummary }) => userSummary?.confirmedCount),
      line('user.label.user.newly-invited-users', ({ userSummary }) => userSummary?.invitedCount),
    ),
    messageSentChart: chart(
      average(sum('collaboration.label.chat-messages.all-messages', texts, voices)),
      texts,
      voices,
      documents,
      images,
    ),
    eventsChart: chart(sum('collaboration.label.events.all-events', withDate, withPoll), withDate, withPoll),
    groupChart: chart(
      ...ofPart(
        'groups',
        line('collaboration.label.group.new-private-groups', (day) => day.groupSummary?.privateCreatedCount),
      ),
      ...ofPart(
        'rapidGroups',
        line('collaboration.label.group.new-1:1-chats', (day) => day.groupSummary?.rapidCreatedCount),
      ),
    ),
    channelNewArticlesCommentsAndLikesChart: chart(
      line('communication.label.activity.new-published-posts', (day) => day.channelSummary?.articlePublishedCount),
      line('communication.label.activity.new-post-comments', (day) => day.channelSummary?.commentCount),
      line('communication.label.activity.new-post-likes', (day) => day.channelSummary?.reactionCount),
    ),
    channelNewReadsChart: chart(reads, average(reads)),
  }
}
