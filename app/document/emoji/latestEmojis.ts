import { ZvUpdateService } from '@/shell/update/ZvUpdateService'

/** The databases of the emoji picker, one for each language: the next user isn't offered the emojis and skin colour of the last one. */
function forget() {
  for (const language of ['en', 'de']) globalThis.indexedDB?.deleteDatabase(`emoji-picker-element-${language}`)
}

export const latestEmojis = { start: () => ZvUpdateService.onSignInAndSignOut('latest-emojis', undefined, forget) }
