import { reportFailure } from '../modal/reportFailure'
import { ZvModalService } from '../modal/ZvModalService'

/** Edits the text of an event, a calendar entry or a place; gives nothing when it stays as it is. */
async function addOrEditDescription(oldDescription?: string): Promise<string | undefined> {
  try {
    const parameters = { oldDescription, modalId: 'modal-eventdescription' }
    return (await ZvModalService.showEventDescription(parameters)) ?? undefined
  } catch (error) {
    reportFailure(error, 'ZvEventDescriptionService: Error editing a description', { tell: true })
    throw error
  }
}

export const ZvEventDescriptionService = { addOrEditDescription }
