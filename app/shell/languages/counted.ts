import { countText } from './countText'
import { t, type TextKey } from './texts'

type Counted<Key = TextKey> = Key extends `${infer Name}_singular` ? Name : never

/** A sentence with a number in it, which has a form for one: "1 like", "3 likes". */
export const counted = (key: Counted, count: number, values?: object, write = t) =>
  write(`${key}_${count === 1 ? 'singular' : 'plural'}`, { count: countText(count), ...values })
