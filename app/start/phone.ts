import LockCover from '@/account/lock/LockCover.vue'
import { screenLock } from '@/account/lock/screenLock'

/** What only the installed app does; browsers never load it. Gives what covers the app while it is locked. */
export async function startPhone() {
  await screenLock.start()
  return LockCover
}
