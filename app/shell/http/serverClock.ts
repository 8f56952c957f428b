import { shallowRef } from 'vue'
import type { Ms } from '../records'
import type { Reply } from './transport'

/** In milliseconds: answers name whole seconds, and need some on their way. */
const NOTICED = 20_000

/** How much this device's clock is behind; below 0 it is fast. */
const behind = shallowRef<Ms>(0)

/** The time by which the server dates what happens, and ends votes: many a device is some minutes off. */
export const serverClock = {
  now: () => serverClock.at(Date.now()),
  /** What it shows when this device shows a time. */
  at: (here: Ms) => here + behind.value,
  /** Only what nobody may keep tells the present time, and not what has waited here while the device slept. */
  note({ date = '', 'cache-control': kept = '' }: Reply['headers'], askedAt: Ms) {
    const now = Date.now()
    if (!kept.includes('no-store') || now - askedAt > NOTICED) return
    const difference = Date.parse(date) - now
    if (Math.abs(difference - behind.value) > NOTICED) behind.value = difference
  },
}
