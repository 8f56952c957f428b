/** What the view tells, each time with the address that it is loading. */
interface SignInViewSignals {
  loadStart(url: string): void
  loadStop(url: string): void
  loadError(url: string): void
  closed(): void
}

interface InAppBrowser {
  show(): void
  close(): void
  addEventListener(name: string, handler: (event: { url: string }) => void): void
  removeEventListener(name: string, handler: (event: { url: string }) => void): void
}
interface DeviceWindow {
  cordova?: { InAppBrowser?: { open(url: string, target: string, options: string): InAppBrowser } }
}

/** A page of the last sign-in would go on with the last account. */
const OPTIONS = 'hidden=yes,location=no,clearcache=yes,clearsessioncache=yes'

/** Opens a web page over the app, hidden until `show`. Fails with the code "NO_VIEW" in an app that was built without it. */
function open(url: string, signals: SignInViewSignals): Pick<InAppBrowser, 'show' | 'close'> {
  const view = (window as DeviceWindow).cordova?.InAppBrowser?.open(url, '_blank', OPTIONS)
  if (!view) throw Object.assign(new Error('This app has no view for other pages'), { code: 'NO_VIEW' })
  const handlers = {
    loadstart: (event: { url: string }) => signals.loadStart(event.url),
    loadstop: (event: { url: string }) => signals.loadStop(event.url),
    loaderror: (event: { url: string }) => signals.loadError(event.url),
    exit() {
      for (const [name, handler] of Object.entries(handlers)) view.removeEventListener(name, handler)
      signals.closed()
    },
  }
  for (const [name, handler] of Object.entries(handlers)) view.addEventListener(name, handler)
  return {
    show: () => view.show(),
    close() {
      view.close()
      handlers.exit() // iOS says nothing when the view was never shown
    },
  }
}

export const signInView = { open }
