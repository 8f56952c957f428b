import {
  mdiAlertCircle,
  mdiChevronDown,
  mdiChevronLeft,
  mdiChevronRight,
  mdiCircle,
  mdiCloseCircle,
  mdiRefresh,
} from '@quasar/extras/mdi-v7'
import type { QuasarIconSet } from 'quasar'

const sides = { left: mdiChevronLeft, right: mdiChevronRight }

/**
 * The icons that Quasar's components draw by themselves. Its ready-made set also holds those of components that we
 * don't use (editor, uploader, tree …), which every visitor would load: a component that is new here brings its own.
 */
export const icons = {
  name: 'svg-mdi-v7',
  arrow: { dropdown: mdiChevronDown },
  pullToRefresh: { icon: mdiRefresh },
  carousel: { ...sides, navigationIcon: mdiCircle },
  field: { clear: mdiCloseCircle, error: mdiAlertCircle },
  tabs: sides,
} as unknown as QuasarIconSet
