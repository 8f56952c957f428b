import { ServerErrorService } from './ServerErrorService'

/** Waits for a deletion. One that finds nothing has worked: somebody else can have been faster. */
export async function unlessGone(deletion: Promise<unknown>) {
  try {
    await deletion
  } catch (error) {
    if (!ServerErrorService.notFound(error)) throw error
  }
}
