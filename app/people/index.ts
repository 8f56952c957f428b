import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

export const people: Subject = {
  screens: { 'home.main.userdirectory': () => import('./directory/Directory.vue') },
  dialogs,
}
