/*
 * Builds a complete HTML answer from a title and some content, with its styles in the page itself,
 * so that it loads nothing else. The headers set on the call go out with it and hold the browser
 * to that.
 */
import { html } from 'hono/html'
import type { Call } from './call'

/**
 * Made with `html` as well, so that it goes into the page as markup: a plain string would be
 * escaped there, tags and quotes included.
 */
const style = html`
  <style>
    body {
      margin: 0;
      min-height: 100vh;
      display: grid;
      place-items: center;
      background: #eef1f4;
      color: #1f2933;
      font:
        16px/24px system-ui,
        sans-serif;
    }
    main {
      width: min(480px, calc(100vw - 64px));
      padding: 32px;
      border-radius: 12px;
      background: #fff;
    }
    h1 {
      margin: 0 0 8px;
      font-size: 20px;
      line-height: 28px;
    }
    h2 {
      margin: 24px 0 4px;
      font-size: 16px;
    }
    p {
      margin: 0;
    }
    label,
    [role='alert'] {
      display: block;
      margin-top: 12px;
    }
    input,
    button {
      box-sizing: border-box;
      width: 100%;
      background: none;
      font: inherit;
      text-align: left;
    }
    input {
      padding: 8px 12px;
      border: 1px solid #aab4be;
      border-radius: 8px;
    }
    .choice {
      display: block;
      margin-top: 12px;
      padding: 12px 16px;
      border: 1px solid #aab4be;
      border-radius: 8px;
      color: inherit;
      text-decoration: none;
    }
    .choice:hover,
    .choice:focus-visible {
      border-color: #24527a;
      outline: 1px solid #24527a;
    }
    small {
      display: block;
      color: #52606d;
    }
  </style>
`

/** A page beside the app, without scripts: for what an organisation has on its own servers. */
export function webPage(call: Call, title: string, content: unknown, language = 'en') {
  // Everything that isn't named is forbidden, scripts and pictures too. The style element needs
  // 'unsafe-inline'. Forms can still be sent, as `default-src` doesn't cover them.
  call.header('Content-Security-Policy', "default-src 'none'; style-src 'unsafe-inline'; base-uri 'none'")
  call.header('Cache-Control', 'no-store')
  // Strings put in here are escaped, so content with tags must come from `html` too.
  return call.html(html`
    <!doctype html>
    <html lang="${language}">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width, initial-scale=1" />
        <title>${title}</title>
        ${style}
      </head>
      <body>
        <main>
          <h1>${title}</h1>
          ${content}
        </main>
      </body>
    </html>
  `)
}
