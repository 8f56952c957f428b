/*
 * Splits the columns by the measured width into those shown and those folded, and shares spare
 * room among the growing ones.
 */
import { computed, ref } from 'vue'
import { fittingColumns, type TableColumn } from './tableRows'

/** Which columns stand side by side, and how wide: what doesn't fit folds under its row. */
export function useColumns<Row>(all: () => readonly TableColumn<Row>[]) {
  // Until somebody sets a measured width, 0 keeps all columns side by side.
  const width = ref(0)
  const columns = computed(() => (width.value ? fittingColumns(all(), width.value) : [...all()]))
  const folded = computed(() => all().filter((column) => !columns.value.includes(column)))
  const widths = computed(() => {
    const sum = (list: TableColumn<Row>[]) => list.reduce((total, column) => total + column.width, 0)
    // At 450, a growing column of 200 beside a fixed one of 100 leaves 150 and becomes 200 × (1 +
    // 150 / 200) = 350.
    const left = Math.max(0, width.value - sum(columns.value))
    const growing = sum(columns.value.filter(({ grows }) => grows))
    return columns.value.map((column) => column.width * (column.grows ? 1 + left / growing : 1))
  })
  return { width, columns, folded, widths }
}
