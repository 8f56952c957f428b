// Tells people whose browser is too old for the app, in their language. Runs in every browser, so it is written for the oldest.
;(function () {
  if (canRunApp()) return
  var isGerman = /^de/i.test(navigator.language || '')
  var isAndroidApp = 'androidBridge' in window // shows its pages with a part of the system that is updated by itself
  var title = isGerman ? 'Bitte aktualisieren' : 'Please update'
  var text = isGerman
    ? isAndroidApp
      ? 'Die App braucht eine neuere Version von „Android System WebView“. Unter diesem Namen steht sie im Play Store.'
      : 'Dieser Browser ist zu alt für diese Seite. Sie braucht Chrome oder Edge ab Version 117, Firefox ab 125 oder ' +
        'Safari ab 16.4. Auf iPhone und iPad heißt das: iOS 16.4 oder neuer.'
    : isAndroidApp
      ? 'The app needs a newer version of “Android System WebView”. You find it under this name in the Play Store.'
      : 'This browser is too old for this page, which needs at least Chrome or Edge 117, Firefox 125 or Safari 16.4. ' +
        'On iPhone and iPad that means iOS 16.4 or later.'
  document.documentElement.lang = isGerman ? 'de' : 'en'
  document.documentElement.style.background = '#f5f9f9'
  document.body.innerHTML =
    '<div style="max-width: 480px; margin: 0 auto; padding: 120px 24px; color: #1a2424; font: 16px/24px sans-serif">' +
    '<h1 style="margin: 0 0 8px; font: bold 24px/32px sans-serif">' +
    title +
    '</h1>' +
    text +
    '</div>'
  if (window.stop) window.stop() // else the app would begin now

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
