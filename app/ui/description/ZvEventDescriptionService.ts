import { openDialog } from '../modal/openDialog'
import { ZvModalService } from '../modal/ZvModalService'

type Text = string | undefined

/**
 * Edits the text of an event, a calendar entry or a place. `write` gets it with every letter, so that the form to which it
 * belongs keeps it as its own words; whoever drops the changes gets the old text back.
 */
const addOrEditDescription = (oldDescription: Text, write: (description: Text) => void) =>
  openDialog(ZvModalService.showEventDescription({ oldDescription, write }))

export const ZvEventDescriptionService = { addOrEditDescription }
