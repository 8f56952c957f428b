// Gives the page its colours before anything else is drawn: those of the last visit, which app/tenant/firstPaint.ts has kept.
;(function () {
  var isDark = matchMedia('(prefers-color-scheme: dark)').matches
  var look = [isDark ? '#121717' : '#f5f9f9', isDark ? 'dark' : 'light']
  try {
    look = (localStorage.getItem('firstPaint') || look.join(' ')).split(' ')
  } catch (_error) {
    // Storage can be forbidden.
  }
  document.documentElement.style.background = look[0]
  document.documentElement.style.colorScheme = look[1]
})()
