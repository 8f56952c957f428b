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
  // At the first visit the app's own script takes a while: what it will ask for comes beside it.
  if (!kept) {
    askForSettings(document.currentScript.dataset)
    askForFirstScreens(document.currentScript.dataset)
    setTimeout(learnToWriteDates)
  }

  /** What browsers know of regions takes old phones a tenth of a second at its first use: here they only wait for the line. */
  function learnToWriteDates() {
    new Intl.DateTimeFormat(navigator.language, { month: 'long', day: 'numeric', hour: 'numeric' }).format()
    new Intl.Collator().compare('a', 'b')
  }

  /** Those of the organisation: app/shell/http/transport.ts takes the request over. */
  function askForSettings(build) {
    if (!build.settings) return
    var request = new XMLHttpRequest()
    var url = new URL(build.settings, location.href).href
    request.open('GET', url)
    var headers = JSON.parse(build.headers)
    for (var name in headers) request.setRequestHeader(name, headers[name])
    request.send()
    window.askedAhead = { url: url, request: request }
  }

  function askForFirstScreens(files) {
    // German, if it comes before English among the device's languages; "tr-DE" is Turkish.
    var texts = /de/i.test(/(^|,)(de|en)\b/i.exec(navigator.languages)) ? files.de : files.en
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
