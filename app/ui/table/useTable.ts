/*
 * Turns rows into the page that is drawn, through a chain of computed values: searchable entries,
 * sorted, then filtered, then cut to a page. The choices for the filters come from the unsorted
 * entries. Changing the search or the order goes back to the first page, while new rows only run
 * the chain again.
 */
import { computed, reactive, ref, watch } from 'vue'
import { Config } from '@/shell/config'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { choicesOf, entriesOf, filterRows, pageLengths, sortRows, type SortedBy, type TableColumn } from './tableRows'

interface Content<Row> {
  rows: readonly Row[]
  columns: readonly TableColumn<Row>[]
}

/** What a table shows of its rows. New rows leave page, order and filters as they are. */
export function useTable<Row>(content: () => Content<Row>, order: SortedBy[]) {
  const search = reactive({ text: '', filters: {} as Record<string, string> })
  const sortedBy = ref(order)
  const lengths = pageLengths(Config.ScreenDimensions?.height ?? window.innerHeight)
  const length = ref(lengths[0]!)
  const wantedPage = ref(0)

  const entries = computed(() => entriesOf(content().rows, content().columns))
  const sorted = computed(() => sortRows(entries.value, content().columns, sortedBy.value))
  const matching = computed(() => filterRows(sorted.value, content().columns, search))
  const choices = computed(() => choicesOf(entries.value, content().columns, search))

  // Length 0 divides by Infinity, so all rows make one page; an empty table has one page too.
  const pages = computed(() => Math.max(1, Math.ceil(matching.value.length / (length.value || Infinity))))
  // The wish is kept and limited when read, so a page that vanishes with its rows is valid again
  // once they return.
  const page = computed({
    get: () => Math.min(wantedPage.value, pages.value - 1),
    set: (value) => (wantedPage.value = value),
  })
  const start = computed(() => page.value * length.value)
  const shown = computed(() =>
    length.value ? matching.value.slice(start.value, start.value + length.value) : matching.value,
  )

  watch([search, sortedBy], () => (page.value = 0))
  // A value that was chosen in one language would match no row in the other.
  watch(ZvLanguageService.getLanguage, () => {
    for (const { name, filter } of content().columns) if (filter === 'choice') delete search.filters[name]
  })
  /** The first row stays on screen. */
  function setLength(value: number, first = start.value) {
    length.value = value
    page.value = value ? Math.floor(first / value) : 0
  }
  function sortBy(name: string) {
    const [first] = sortedBy.value
    // Replaces the whole order. A new column starts ascending; the leading one turns round.
    sortedBy.value = [{ name, descending: first?.name === name && !first.descending }]
  }

  return { search, sortedBy, sortBy, lengths, length, setLength, matching, choices, pages, page, start, shown }
}
