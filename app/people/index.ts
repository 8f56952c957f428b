import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

export const people: Subject = { dialogs }
