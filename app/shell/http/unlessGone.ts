import { ServerErrorService } from './ServerErrorService'

/**
 * Waits for a deletion. One that finds nothing has worked: somebody else can have been faster. Whoever may not see its place
 * any more finds nothing either; then loading that fails.
 */
export async function unlessGone(deletion: Promise<unknown>, loadPlace?: () => Promise<unknown>) {
  try {
    await deletion
  } catch (error) {
    if (!ServerErrorService.notFound(error)) throw error
    await loadPlace?.()
  }
}
