// Tells people why they don't see the app, in their language. Runs in every browser, so it is written for the oldest.
;(function () {
  var isGerman = /^de/i.test(navigator.language || '')
  if (canRunApp()) window.addEventListener('error', missedApp, true)
  else tellOutdated()

  /** An app on the home screen has no other way to load it again. */
  function missedApp(event) {
    if (event.target.type !== 'module') return
    say(
      isGerman ? 'Nicht geladen' : 'Not loaded',
      isGerman
        ? 'Die App konnte nicht geladen werden. Vielleicht fehlt die Verbindung.'
        : 'The app could not be loaded. Perhaps there is no connection.',
    )
    var button = document.createElement('button')
    button.textContent = isGerman ? 'Erneut versuchen' : 'Try again'
    button.style.cssText =
      'display: block; margin-top: 24px; padding: 10px 24px; border: 1px solid; border-radius: 24px; background: none; color: inherit; font: inherit'
    button.onclick = function () {
      var files = document.querySelectorAll('script[type=module], link[crossorigin]')
      var requests = Array.prototype.map.call(files, function (file) {
        return fetch(file.src || file.href)
      })
      // Safari remembers what didn't come, and asks again only after a request of another kind.
      Promise.allSettled(requests).then(function () {
        location.reload()
      })
    }
    document.querySelector('main').append(button)
  }

  function tellOutdated() {
    var isAndroidApp = 'androidBridge' in window // shows its pages with a part of the system that is updated by itself
    document.documentElement.style.background = '#f5f9f9'
    document.documentElement.style.colorScheme = 'light'
    say(
      isGerman ? 'Bitte aktualisieren' : 'Please update',
      isGerman
        ? isAndroidApp
          ? 'Die App braucht eine neuere Version von „Android System WebView“. Unter diesem Namen steht sie im Play Store.'
          : 'Dieser Browser ist zu alt für diese Seite. Sie braucht Chrome oder Edge ab Version 117, Firefox ab 125 oder ' +
            'Safari ab 16.4. Auf iPhone und iPad heißt das: iOS 16.4 oder neuer.'
        : isAndroidApp
          ? 'The app needs a newer version of “Android System WebView”. You find it under this name in the Play Store.'
          : 'This browser is too old for this page, which needs at least Chrome or Edge 117, Firefox 125 or Safari 16.4. ' +
            'On iPhone and iPad that means iOS 16.4 or later.',
    )
    if (window.stop) window.stop() // else the app would begin now
  }

  function say(title, text) {
    document.documentElement.lang = isGerman ? 'de' : 'en'
    // The app's styles can have come: they are light until the app makes them dark.
    document.body.style.cssText = 'background: none; color: CanvasText'
    document.body.innerHTML =
      '<main style="max-width: 480px; margin: 0 auto; padding: 120px 24px; font: 16px/24px sans-serif">' +
      '<h1 style="margin: 0 0 8px; font: bold 24px/32px sans-serif">' +
      title +
      '</h1>' +
      text +
      '</main>'
  }

  /** What came last to Safari, Chrome and Firefox of all that the app needs. */
  function canRunApp() {
    try {
      new RegExp('(?<=a)b')
      return CSS.supports('grid-template-rows', 'subgrid') && 'Segmenter' in Intl
    } catch (_error) {
      return false
    }
  }
})()
