import { zvHelper } from '@/shell/config'

interface Mail {
  to: string[]
  subject: string
  /** Markup. */
  body: string
  /** Data addresses. */
  attachments: string[]
}
interface ComposerPlugin {
  hasAccount(): Promise<{ hasAccount: boolean }>
  open(mail: object): Promise<{ sent?: boolean } | undefined>
}

/** How long the device may take to bring its mail app to the front, in milliseconds. */
const APP_SWITCH = 2000

let plugin: ComposerPlugin | undefined

/** Whether the device has a mail composer of its own and an account for it. */
async function canCompose() {
  if (!zvHelper.isNativeShellPresent()) return false
  const { Capacitor, registerPlugin } = await import('@capacitor/core')
  if (!Capacitor.isPluginAvailable('EmailComposer')) return false
  plugin ??= registerPlugin<ComposerPlugin>('EmailComposer')
  return (await plugin.hasAccount()).hasAccount
}

/** Opens the composer. Answers true when it reports that the mail was sent; many don't tell. */
async function compose({ attachments, ...mail }: Mail) {
  const files = attachments.map((url, index) => ({
    type: 'base64',
    name: `${index + 1}.${/^data:\w+\/(\w+)/.exec(url)?.[1] ?? 'bin'}`,
    path: url.slice(url.indexOf(',') + 1),
  }))
  const answer = await plugin!.open({ ...mail, cc: [], bcc: [], isHtml: true, attachments: files })
  return answer?.sent ?? false
}

/** Hands a "mailto:" link to the mail app. */
function openLink(link: string) {
  location.href = link
}

/** As `openLink`, and fails when no app took the link: no one tells, but a mail app in front hides this page. */
function openLinkOrFail(link: string) {
  return new Promise<void>((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('No mail app opened')), APP_SWITCH)
    const hidden = () => {
      clearTimeout(timer)
      resolve()
    }
    document.addEventListener('visibilitychange', hidden, { once: true })
    openLink(link)
  })
}

export const mail = { canCompose, compose, openLink, openLinkOrFail }
