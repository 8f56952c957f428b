import { appEvents } from '@/shell/events'

/**
 * For what opens once it has loaded. Gives nothing, and doesn't fail, when its user has left the spinner meanwhile: they are
 * busy elsewhere, and would be led away.
 */
export async function unlessLeft<T>(loading: Promise<T>): Promise<{ loaded: T } | undefined> {
  let isWanted = true
  const stop = appEvents.on('spinner:left', () => void (isWanted = false))
  try {
    const loaded = await loading
    return isWanted ? { loaded } : undefined
  } catch (error) {
    if (isWanted) throw error
    return undefined
  } finally {
    stop()
  }
}
