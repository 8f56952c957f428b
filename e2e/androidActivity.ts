import { readFileSync } from 'node:fs'
import { runInNewContext } from 'node:vm'

/** What the system starts an app with: a link, or the data of a tapped notification. */
export interface Opening {
  url?: string
  notification?: Record<string, string>
}

class Intent {
  static ACTION_MAIN = 'android.intent.action.MAIN'
  static FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY = 0x100000
  constructor(
    readonly action: string,
    readonly opening: Opening = {},
    readonly flags = 0,
  ) {}
  getFlags() {
    return this.flags
  }
}

/** What our own activity does when it begins. Such plain lines of Java are JavaScript, too. */
const [, onCreate = ''] = /void onCreate\(.*?{\n(.*?)\n {4}}/s.exec(readFileSync('phone/MainActivity.java', 'utf8'))!

/** Begins the activity, and gives what it lets through to the plugins. */
function create(intent: Intent, savedInstanceState: object | null) {
  let opening: Opening = {}
  runInNewContext(onCreate.replace('super.onCreate', 'giveToPlugins'), {
    Intent,
    savedInstanceState,
    AutostartPlugin: {},
    registerPlugin: () => undefined,
    getIntent: () => intent,
    setIntent: (other: Intent) => (intent = other),
    giveToPlugins: () => (opening = intent.opening),
  })
  return opening
}

/**
 * An Android app as the system keeps it after its end: it begins anew with what had opened it, and gets what opens it now
 * afterwards. When the phone was off, nothing else is left of it.
 */
export function createTask() {
  let first: Opening | undefined
  return {
    start(opening: Opening = {}, { phoneWasOff = false } = {}): Opening[] {
      if (!first) return [create(new Intent('', (first = opening)), null)]
      const flags = phoneWasOff ? Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY : 0
      return [create(new Intent('', first, flags), phoneWasOff ? null : {}), opening]
    },
  }
}
