import { pluginsOf } from './plugin'

interface Mail {
  to: string[]
  subject: string
  /** Markup. */
  body: string
  /** Data addresses. */
  attachments: string[]
}

/** How long the device may take to bring its mail app to the front, in milliseconds. */
const APP_SWITCH = 2000

const use = pluginsOf(() => import('capacitor-email-composer'))

/** Whether the device has a mail composer of its own and an account for it. */
const canCompose = async () => (await use(({ EmailComposer }) => EmailComposer.hasAccount())).hasAccount

/** Opens the composer. Nobody tells whether the mail was sent. */
function compose({ attachments, ...mail }: Mail) {
  const files = attachments.map((url, index) => ({
    type: 'base64' as const,
    name: `${index + 1}.${/^data:\w+\/(\w+)/.exec(url)?.[1] ?? 'bin'}`,
    path: url.slice(url.indexOf(',') + 1),
  }))
  return use(({ EmailComposer }) => EmailComposer.open({ ...mail, cc: [], bcc: [], isHtml: true, attachments: files }))
}

/**
 * Hands a "mailto:" link to the mail app. Fails when none took it: no one tells, but a mail app in front hides this page, or
 * takes the keys from it.
 */
function openLinkOrFail(link: string) {
  return new Promise<void>((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('No mail app opened')), APP_SWITCH)
    const left = () => {
      clearTimeout(timer)
      resolve()
    }
    document.addEventListener('visibilitychange', left, { once: true })
    window.addEventListener('blur', left, { once: true })
    location.href = link
  })
}

export const mail = { canCompose, compose, openLinkOrFail }
