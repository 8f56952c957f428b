import type { Subject } from '@/shell/Subject'

/** What the organisation shows to everybody, signed in or not. */
export const visitor: Subject = {}
