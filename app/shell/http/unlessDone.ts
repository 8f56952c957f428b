import { ServerErrorService } from './ServerErrorService'

/**
 * Waits for what must not be sent a second time. When its answer is lost, a look at the server tells whether it has been done:
 * nobody needs to hear of a failure then.
 */
export async function unlessDone(request: Promise<unknown>, isDone: () => Promise<boolean>) {
  try {
    await request
  } catch (error) {
    if (!ServerErrorService.unanswered(error) || !(await isDone().catch(() => false))) throw error
  }
}
