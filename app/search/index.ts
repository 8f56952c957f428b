import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

/** Finds what was written anywhere in the organisation. */
export const search: Subject = { dialogs }
