import {
  mdiAlert,
  mdiAlertCircle,
  mdiArrowUp,
  mdiCalendarToday,
  mdiCheck,
  mdiCheckCircle,
  mdiChevronDoubleLeft,
  mdiChevronDoubleRight,
  mdiChevronDown,
  mdiChevronLeft,
  mdiChevronRight,
  mdiChevronUp,
  mdiCircle,
  mdiClockOutline,
  mdiCloseCircle,
  mdiExclamation,
  mdiInformation,
  mdiMenuDown,
  mdiRefresh,
} from '@quasar/extras/mdi-v7'
import type { QuasarIconSet } from 'quasar'

const directions = { left: mdiChevronLeft, right: mdiChevronRight, up: mdiChevronUp, down: mdiChevronDown }
const pages = { first: mdiChevronDoubleLeft, prev: mdiChevronLeft, next: mdiChevronRight, last: mdiChevronDoubleRight }

/**
 * The icons that Quasar's components draw by themselves. Its ready-made set also holds those of components that we
 * don't use (editor, uploader, tree …), which every visitor would load: a component that is new here brings its own.
 */
export const icons = {
  name: 'svg-mdi-v7',
  type: { positive: mdiCheckCircle, negative: mdiAlert, info: mdiInformation, warning: mdiExclamation },
  arrow: { dropdown: mdiChevronDown },
  chevron: directions,
  pullToRefresh: { icon: mdiRefresh },
  carousel: { ...directions, navigationIcon: mdiCircle },
  chip: { remove: mdiCloseCircle, selected: mdiCheck },
  datetime: { arrowLeft: mdiChevronLeft, arrowRight: mdiChevronRight, now: mdiClockOutline, today: mdiCalendarToday },
  expansionItem: { icon: mdiChevronDown, denseIcon: mdiMenuDown },
  field: { clear: mdiCloseCircle, error: mdiAlertCircle },
  pagination: pages,
  tabs: directions,
  table: {
    arrowUp: mdiArrowUp,
    warning: mdiAlert,
    firstPage: pages.first,
    prevPage: pages.prev,
    nextPage: pages.next,
    lastPage: pages.last,
  },
} as unknown as QuasarIconSet
