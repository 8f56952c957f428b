import type { Subject } from '@/shell/Subject'

/** Finds what was written anywhere in the organisation. */
export const search: Subject = {}
