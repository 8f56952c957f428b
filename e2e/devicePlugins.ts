/**
 * Plays the native plugins of a phone in memory. A plugin is a plain object whose methods take the
 * options of a call and return the answer, throw a `refusal`, or report events through `tell`.
 * Each factory call creates its own state, so two phones share nothing. The factories for files
 * and notifications also hand out what lies behind their plugins, so that a test can look at it or
 * change it between calls.
 */
type Tell = (event: string, data?: unknown) => void
/** What a plugin does for each of its methods. It may tell the app of events before it answers, and throw a `refusal`. */
export type Plugin = Record<string, (options: any, tell: Tell) => unknown>

/**
 * Only builds the error, so the caller has to throw it. Without a second argument `code` is there
 * but undefined.
 */
export const refusal = (message: string, code?: string) => Object.assign(new Error(message), { code })

/** What every phone has. */
export function usualPlugins(isIOS: boolean): Record<string, Plugin> {
  const stored = new Map<string, string>()
  const done = () => undefined
  return {
    App: { getInfo: () => ({ name: 'Tellimora', id: 'example.tellimora.app', version: '3.8.2', build: '1' }) },
    Console: { log: done },
    Device: {
      getId: () => ({ identifier: 'phone-1' }),
      getInfo: () => (isIOS ? { model: 'iPhone17,1', osVersion: '18.5' } : { model: 'Pixel 8', osVersion: '14' }),
    },
    Haptics: { selectionStart: done, selectionChanged: done, selectionEnd: done, vibrate: done },
    Keyboard: { show: done, ...(isIOS && { setAccessoryBarVisible: done }) },
    Preferences: {
      // A key that was never set gives null, while a stored empty string stays an empty string.
      get: ({ key }) => ({ value: stored.get(key) ?? null }),
      set: ({ key, value }) => void stored.set(key, value),
      remove: ({ key }) => void stored.delete(key),
    },
    SplashScreen: { hide: done },
    StatusBar: { setStyle: done, setBackgroundColor: done, show: done, hide: done },
  }
}

/** The files of a phone by their addresses. */
export function createFiles() {
  // The keys here and in `folders` are full addresses without a slash at the end. The lookups
  // compare whole strings, so an address in another form would not be found.
  const contents = new Map<string, Buffer>()
  const folders = new Set(['DATA', 'CACHE', 'EXTERNAL', 'EXTERNAL_CACHE', 'TEMPORARY'].map((name) => `file:///${name}`))
  const parentOf = (path: string) => path.slice(0, path.lastIndexOf('/'))
  const addressOf = ({ path, directory }: { path: string; directory?: string }) =>
    (directory ? `file:///${directory}/${path}` : path).replace(/\/$/, '')
  const fail = (number: string, reason: string) => {
    throw refusal(reason, `OS-PLUG-FILE-${number}`)
  }
  // `fail` always throws, so what comes back is a real Buffer, even an empty one for an empty
  // file.
  const read = (path: string) => contents.get(path) ?? fail('0008', `${path} does not exist.`)

  // Calls itself for the parent before adding the folder, so the outermost missing folder is made
  // first.
  function makeFolder(path: string, isRecursive: boolean) {
    const parent = parentOf(path)
    if (!folders.has(parent)) {
      if (!isRecursive) fail('0011', 'Missing parent directory')
      makeFolder(parent, true)
    }
    folders.add(path)
  }
  function write(path: string, content: Buffer, isRecursive = false) {
    if (!folders.has(parentOf(path))) makeFolder(parentOf(path), isRecursive)
    contents.set(path, content)
    return { uri: path }
  }

  const plugin: Plugin = {
    getUri: (options) => ({ uri: addressOf(options) }),
    // Content is kept as bytes and is base64 only on its way in and out. The data `aGk=` is stored
    // as two bytes, so the size given here is 2.
    stat: ({ path }) => ({ type: 'file', size: read(path).length, uri: path }),
    readFile: ({ path }) => ({ data: read(path).toString('base64') }),
    writeFile: ({ data, recursive, ...place }) => write(addressOf(place), Buffer.from(data, 'base64'), recursive),
    appendFile: ({ path, data }) => void write(path, Buffer.concat([read(path), Buffer.from(data, 'base64')])),
    // Both addresses then hold the same Buffer. That works because no method changes a Buffer in
    // place; `appendFile` builds a new one.
    copy: ({ from, to }) => write(to, read(from)),
    rename({ from, to }) {
      // Reading comes first, so a missing source is refused before anything has changed.
      write(to, read(from))
      contents.delete(from)
    },
    mkdir({ path, recursive }) {
      if (folders.has(path)) fail('0010', 'The directory exists already')
      makeFolder(path, recursive)
    },
    readdir(options) {
      const folder = addressOf(options)
      const files = [...contents.keys()].filter((path) => parentOf(path) === folder)
      return { files: files.map((path) => ({ name: path.slice(folder.length + 1), type: 'file', uri: path })) }
    },
    deleteFile(options) {
      const path = addressOf(options)
      if (!contents.delete(path)) fail('0008', `${path} does not exist.`)
    },
    // Everything inside goes too. The slash in the prefix protects neighbours: removing `/a` must
    // not touch `/ab`. `keys()` works on the Set as on the Map, and both allow deleting during the
    // loop.
    rmdir({ path }) {
      const folder = path.replace(/\/$/, '')
      if (!folders.delete(folder)) fail('0008', `${folder} does not exist.`)
      for (const all of [folders, contents])
        for (const each of all.keys()) if (each.startsWith(`${folder}/`)) all.delete(each)
    },
  }
  return { contents, plugin }
}

interface ShownNotification {
  title: string
  data: Record<string, string>
}

/** The notifications of a phone, and the address by which it gets them. */
export function createPush(isIOS: boolean) {
  // The methods read these fields at each call, so a test may set them at any time. `shown` is
  // replaced when notifications are removed, so read it from `state` again instead of keeping the
  // array.
  const state = {
    isOnline: true,
    /** Calls of the plugin that change the registration. */
    calls: [] as string[],
    address: undefined as string | undefined,
    /** What the system shows. */
    shown: [] as ShownNotification[],
    /** The number on the app's icon. */
    badge: undefined as number | undefined,
    /** For what an iPhone has asked its user, which it does only once. */
    question: undefined as 'everything' | 'the number' | undefined,
  }
  let addresses = 0
  let isRegistered = false

  /** Android keeps the data until the tap, and names what it shows by the tag that the server gives. */
  const describe = ({ title, data }: ShownNotification) => {
    if (isIOS) return { id: data.notId, title, subtitle: '', badge: 1, body: '', data }
    // The tag is made of what remains: `{ notId: '7', badgeCount: '2', group: 'g1' }` gives
    // `group=g1`. Notifications with the same remaining data share a tag and are removed together.
    const { notId: _notId, badgeCount: _badgeCount, ...ids } = data
    return { id: 0, tag: String(new URLSearchParams(ids)), title, body: '', data: { 'android.title': title } }
  }
  // The text lets pairs of id and tag be compared by value. On Android the id is 0 throughout, so
  // the tag decides; on an iPhone the tag is missing and the id decides.
  const nameOf = ({ id, tag }: { id: unknown; tag?: string }) => JSON.stringify([id, tag])
  // An iPhone refuses to list or remove notifications until `register` has been called once.
  // Unregistering doesn't bring the refusal back.
  const needRegistration = () => {
    if (isIOS && !isRegistered) throw refusal('event capacitorDidRegisterForRemoteNotifications not called.')
  }

  const plugin: Plugin = {
    requestPermissions() {
      // `??=` keeps the first question: if the badge has already asked for the number, this call
      // doesn't change it.
      state.question ??= 'everything'
      return { receive: 'granted' }
    },
    register(_options, tell) {
      state.calls.push('register')
      isRegistered = true
      // Being offline matters only without an address; one that is still held is told again.
      if (!state.address && !state.isOnline) return tell('registrationError', { error: 'SERVICE_NOT_AVAILABLE' })
      // An iPhone gets `token-1` each time. Android counts on, so after a deletion `token-1` is
      // followed by `token-2`.
      state.address ??= `token-${isIOS ? 1 : ++addresses}`
      tell('registration', { value: state.address })
    },
    /** Always succeeds. Android deletes the address afterwards, and forgets it when there is no network. */
    unregister() {
      state.calls.push('unregister')
      // The address outlives the answer by 50 ms. A `register` within that time is told the old
      // address, which then disappears.
      if (!isIOS && state.isOnline) setTimeout(() => (state.address = undefined), 50)
    },
    getDeliveredNotifications() {
      needRegistration()
      return { notifications: state.shown.map(describe) }
    },
    removeDeliveredNotifications({ notifications }) {
      needRegistration()
      const gone = notifications.map(nameOf)
      // `shown` holds the raw entries, so each must be described the same way as in the list that
      // the app was given before the names can match.
      state.shown = state.shown.filter((each) => !gone.includes(nameOf(describe(each))))
    },
    removeAllDeliveredNotifications() {
      needRegistration()
      state.shown = []
    },
  }
  const badge: Plugin = {
    checkPermissions: () => ({ display: state.question || !isIOS ? 'granted' : 'prompt' }),
    set({ count }) {
      // Setting the number counts as asking the user if nothing was asked before, and from then on
      // `checkPermissions` answers `granted` on an iPhone too.
      state.question ??= 'the number'
      state.badge = count
    },
  }
  return { state, plugin, badge }
}
