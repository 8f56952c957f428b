import { readFileSync } from 'node:fs'
import { setImmediate } from 'node:timers/promises'
import type { Disposable, Page } from 'playwright-core'
import { createTask, type Opening } from './androidActivity'
import { createFiles, createPush, refusal, usualPlugins, type Plugin } from './devicePlugins'
import { PHONE } from './support'

/** Browser options by which a page is on either system. */
export const SYSTEMS = {
  Android: { userAgent: PHONE.userAgent },
  iOS: {
    userAgent:
      'Mozilla/5.0 (iPhone; CPU iPhone OS 18_5 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Mobile/15E148',
  },
}

/**
 * The scripts that real web views run before the page. They carry calls to the native side, and answers and the document's
 * own "pause" and "resume" back.
 */
const BRIDGE = [
  readFileSync('node_modules/@capacitor/android/capacitor/src/main/assets/native-bridge.js', 'utf8'),
  readFileSync('node_modules/@capacitor/core/cordova.js', 'utf8'),
  "cordova.define('cordova/plugin_list', (require, exports, module) => { module.exports = [] })",
].join('\n')

/**
 * Makes a page of the device build a phone, from its next load on: it talks over the real bridge with plugins that do what
 * their sources for Android and iOS say. `own` has those that the test looks at.
 */
export async function providePhone(page: Page, own: Record<string, Plugin> = {}) {
  const isIOS = await page.evaluate(() => navigator.userAgent.includes('iPhone'))
  let hasLeft = false
  let address = ''
  let withoutLine: Disposable | undefined
  const task = isIOS ? { start: (opening?: Opening) => (opening ? [opening] : []) } : createTask()
  /** How often the system has ended the app, and what the next run hears of. */
  let ends = 0
  const late: [event: string, data: unknown][] = []
  const push = createPush(isIOS)
  const files = createFiles()
  const plugins: Record<string, Plugin> = {
    ...usualPlugins(isIOS),
    Filesystem: files.plugin,
    PushNotifications: push.plugin,
    Badge: push.badge,
    BiometricAuthNative: {
      checkBiometry: () => ({ isAvailable: true, biometryType: isIOS ? 1 : 3 }),
      /**
       * The question lies over the app, which Android takes for a pause. There it ends when the user is back, on an iPhone
       * as soon as they leave.
       */
      async internalAuthenticate(_options, tellAfterwards) {
        await (isIOS ? tell('appStateChange', { isActive: false }) : tell('pause'))
        try {
          return await phone.recognise()
        } finally {
          if (!isIOS || !hasLeft) tellAfterwards('appStateChange', { isActive: true })
          if (!isIOS) tellAfterwards('resume')
        }
      },
    },
  }
  for (const [name, methods] of Object.entries(own)) plugins[name] = { ...plugins[name], ...methods }

  await page.exposeFunction('callPlugin', async (plugin: string, method: string, options: unknown) => {
    const events: [string, unknown][] = []
    const run = ends
    try {
      const data = await plugins[plugin]![method]!(options, (event, about) => events.push([event, about]))
      if (run !== ends && !isIOS)
        late.push(['appRestoredResult', { pluginId: plugin, methodName: method, success: true, data }])
      return { events, success: true, data }
    } catch (error) {
      const { message, code } = error as { message: string; code?: string }
      return { events, success: false, error: { message, code } }
    }
  })
  const headers = Object.entries(plugins).map(([name, methods]) => ({
    name,
    methods: [
      ...Object.keys(methods).map((method) => ({ name: method, rtype: 'promise' })),
      ...['addListener', 'removeListener'].map((method) => ({ name: method })),
    ],
  }))
  // The web view serves the phone's files to the page.
  await page.route('**/_capacitor_file_/**', (route) => {
    const path = new URL(route.request().url()).pathname.replace('/_capacitor_file_', 'file://')
    const body = files.contents.get(path)
    return route.fulfill(body ? { body } : { status: 404 })
  })
  await page.addInitScript(beNative, { isIOS, headers })
  await page.addInitScript(BRIDGE)

  const tell = (event: string, data: unknown = null) =>
    page.evaluate(([name, about]) => (window as any).tellApp(name, about), [event, data] as const)
  const phone = {
    tell,
    push: push.state,
    files: files.contents,
    /** There is no line any more. The app itself lies on the phone, so it can be started all the same. */
    async loseLine() {
      const isOfApp = ({ protocol, pathname }: URL) => protocol === 'http:' && !/^\/(service|_cap)/.test(pathname)
      await page.route(isOfApp, (route) => {
        const { pathname } = new URL(route.request().url())
        return route.fulfill({ path: `dist-test/device${pathname.replace(/\/$/, '/index.html')}` })
      })
      await page.context().grantPermissions(['local-network-access']) // such a page isn't of the server's network
      await page.context().setOffline(true)
      // The browser tells only the page that is open: one that starts from now on would take itself for connected.
      withoutLine = await page.addInitScript(() =>
        Object.defineProperty(navigator, 'onLine', { value: false, configurable: true }),
      )
    },
    async regainLine() {
      await withoutLine?.dispose()
      await page.context().setOffline(false)
      await page.evaluate(() => {
        if (!Object.hasOwn(navigator, 'onLine')) return
        Reflect.deleteProperty(navigator, 'onLine')
        window.dispatchEvent(new Event('online'))
      })
    },
    /** What the system answers when it is asked who is there; fails for strangers. */
    recognise: (): unknown => {
      throw refusal('Cancel button was pressed', 'userCancel')
    },
    /** The system needs the memory of the app. What is open over it goes on: Android keeps its answer for the next run. */
    async end() {
      address = new URL(page.url()).origin
      ends++
      await page.goto('about:blank')
    },
    /** Starts the app, by what its user has tapped or since they come back to it. */
    async start(opening?: Opening, how?: { phoneWasOff: boolean }) {
      await setImmediate() // what was open has answered
      for (const { url, notification: data } of task.start(opening, how)) {
        if (url) late.push(['appUrlOpen', { url }])
        if (data) late.push(['pushNotificationActionPerformed', { actionId: 'tap', notification: { id: '1', data } }])
      }
      const events = await page.addInitScript((list) => {
        sessionStorage.clear() // goes with the app
        for (const [event, data] of list) (window as any).tellApp(event, data)
      }, late.splice(0))
      await page.goto(address)
      await events.dispose()
    },
    /** The app goes behind another one, or the phone is locked. */
    async leave() {
      hasLeft = true
      if (isIOS) await tell('appStateChange', { isActive: false })
      await tell('pause')
      if (!isIOS) await tell('appStateChange', { isActive: false })
    },
    async comeBack() {
      hasLeft = false
      if (isIOS) await tell('resume')
      await tell('appStateChange', { isActive: true })
      if (!isIOS) await tell('resume')
    },
  }
  return phone
}

/** Runs in the page, before everything else. */
function beNative({ isIOS, headers }: { isIOS: boolean; headers: object[] }) {
  const page = window as any
  /** These wait for the first listener; Android keeps all notifications. */
  const isKept = (event: string) =>
    ['appUrlOpen', 'appRestoredResult', 'pushNotificationActionPerformed'].includes(event) ||
    (!isIOS && /^(push|regis)/.test(event))
  const listeners: { event: string; callbackId: string }[] = []
  const waiting: [string, unknown][] = []
  const answer = (callbackId: string, result: object) => page.Capacitor.fromNative({ callbackId, ...result })

  page.tellApp = (event: string, data: unknown) => {
    const following = listeners.filter((each) => each.event === event)
    for (const { callbackId } of following) answer(callbackId, { success: true, save: true, data })
    if (!following.length && isKept(event)) waiting.push([event, data])
    if (['pause', 'resume'].includes(event)) page.Capacitor.triggerEvent(event, 'document')
  }
  async function call({ callbackId, pluginId, methodName, options }: Record<string, any>) {
    if (methodName === 'addListener') {
      listeners.push({ event: options.eventName, callbackId })
      const kept = waiting.splice(0)
      return kept.forEach(([event, data]) => page.tellApp(event, data))
    }
    if (methodName === 'removeListener')
      return void listeners.splice(
        listeners.findIndex((each) => each.callbackId === options.callbackId),
        1,
      )
    if (!page.callPlugin) return // the test is over
    const given = await page.callPlugin(pluginId, methodName, options).catch(() => undefined)
    if (!given) return
    const { events, ...result } = given
    answer(callbackId, result)
    for (const [event, data] of events) page.tellApp(event, data)
  }
  if (isIOS) page.webkit = { messageHandlers: { bridge: { postMessage: call } } }
  else page.androidBridge = { postMessage: (text: string) => call(JSON.parse(text)) }
  page.WEBVIEW_SERVER_URL = location.origin
  page.Capacitor = { Plugins: {}, PluginHeaders: headers }
}
