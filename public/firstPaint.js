// Gives the page its colours before anything else is drawn: those of the last visit, which app/tenant/firstPaint.ts has kept.
;(function () {
  var isDark = matchMedia('(prefers-color-scheme: dark)').matches
  var look = [isDark ? '#121717' : '#f5f9f9', isDark ? 'dark' : 'light']
  var kept
  try {
    kept = localStorage.getItem('firstPaint')
  } catch (_error) {
    // Storage can be forbidden.
  }
  if (kept) look = kept.split(' ')
  document.documentElement.style.background = look[0]
  document.documentElement.style.colorScheme = look[1]
  if (!kept) askForFirstScreens(document.currentScript.dataset)

  /** At the first visit the app's own script takes a while: what it will ask for comes beside it. */
  function askForFirstScreens(files) {
    var texts = /^de\b/i.test(navigator.language) ? files.de : files.en
    if (!texts) return // while the app is developed
    ;(texts + ' ' + files.screens).split(' ').forEach(function (path) {
      var link = document.createElement('link')
      var isStyle = /\.css$/.test(path)
      link.rel = isStyle ? 'preload' : 'modulepreload'
      if (isStyle) link.as = 'style'
      link.crossOrigin = ''
      link.href = '/' + path
      document.head.append(link)
    })
  }
})()
