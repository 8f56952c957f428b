import { computed, ref } from 'vue'
import { Config } from '@/shell/config'
import { PHONE_WIDTH } from '../screen/widths'
import { fittingColumns, type TableColumn } from './tableRows'

/**
 * Which columns stand side by side, and how wide: what doesn't fit folds under its row. On phones and tablets all of them
 * stay, and people move the table sideways.
 */
export function useColumns<Row>(all: () => readonly TableColumn<Row>[]) {
  const scrolls = Boolean(Config.isMobileOrTablet)
  const width = ref(0)
  const columns = computed(() => (scrolls || !width.value ? [...all()] : fittingColumns(all(), width.value)))
  const folded = computed(() => all().filter((column) => !columns.value.includes(column)))
  const isPhone = () => scrolls && width.value <= PHONE_WIDTH
  const widthOf = ({ width: usual, phoneWidth }: TableColumn<Row>) => (isPhone() && phoneWidth) || usual
  const widths = computed(() => {
    const sum = (list: TableColumn<Row>[]) => list.reduce((total, column) => total + widthOf(column), 0)
    const left = Math.max(0, width.value - sum(columns.value))
    const growing = sum(columns.value.filter(({ grows }) => grows))
    return columns.value.map((column) => widthOf(column) * (column.grows ? 1 + left / growing : 1))
  })
  return { scrolls, width, columns, folded, widths }
}
