// Runs only in browsers that are too old for the app, Internet Explorer above all: so in their language, not ours.
document.body.innerHTML =
  '<p style="font: 16px/24px sans-serif; max-width: 640px; margin: 120px auto; padding: 16px">' +
  'This browser is outdated. We recommend a modern browser such as Chrome, Edge, Firefox or Safari.<br><br>' +
  'Dieser Browser ist veraltet. Wir empfehlen einen aktuellen Browser wie Chrome, Edge, Firefox oder Safari.</p>'
