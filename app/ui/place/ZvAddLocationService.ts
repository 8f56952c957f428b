import { toRaw } from 'vue'
import { ZvModalService } from '../modal/ZvModalService'
import { reportFailure } from '../modal/reportFailure'

interface PossibleLocation {
  location: string
}

/** The places of the poll that is being edited. */
let possibleLocations: PossibleLocation[] = []

const sortPossibleLocations = <T extends PossibleLocation>(list: T[]) =>
  list.toSorted((a, b) => a.location.toLowerCase().localeCompare(b.location.toLowerCase()))

/** Asks for a place; gives nothing when the user changes their mind. */
async function addOrEditSelectedLocation(oldLocation = ''): Promise<string | undefined> {
  try {
    return (await ZvModalService.showAddLocation({ oldLocation })) ?? undefined
  } catch (error) {
    reportFailure(error, 'ZvAddLocationService: Error choosing a place', { tell: true })
    throw error
  }
}

/** A place to vote on. A changed one is a new one: the votes for the old one go with it. None is there twice. */
async function addOrEditLocation(edited?: PossibleLocation) {
  const location = await addOrEditSelectedLocation(edited?.location)
  if (location === undefined) return undefined
  if (edited && edited.location !== location) removeLocation(edited)
  if (possibleLocations.some((place) => place.location === location)) return possibleLocations
  return (possibleLocations = sortPossibleLocations([...possibleLocations, { location }]))
}

const removeLocation = (removed: PossibleLocation) =>
  (possibleLocations = possibleLocations.filter((place) => toRaw(place) !== toRaw(removed)))

/** The places of events and of calendar entries. */
export const ZvAddLocationService = {
  /** Takes over the places of the poll that is edited from now on. */
  init: (locations: PossibleLocation[]) => void (possibleLocations = locations),
  addOrEditLocation,
  addOrEditSelectedLocation,
  removeLocation,
}
