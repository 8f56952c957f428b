import { toRaw } from 'vue'
import { ZvModalService } from '../modal/ZvModalService'
import { reporting } from '../modal/reportFailure'

interface PossibleLocation {
  location: string
}

const sortPossibleLocations = <T extends PossibleLocation>(list: T[]) =>
  list.toSorted((a, b) => a.location.toLowerCase().localeCompare(b.location.toLowerCase()))

/** Asks for a place; gives nothing when the user changes their mind. */
async function addOrEditSelectedLocation(oldLocation = ''): Promise<string | undefined> {
  const dialog = ZvModalService.showAddLocation({ oldLocation })
  return (await reporting(dialog, 'ZvAddLocationService: Error choosing a place', { tell: true })) ?? undefined
}

/** Asks for another place to vote on. A changed one is a new one: the votes for the old one go with it. None is there twice. */
async function addOrEditLocation(places: PossibleLocation[], edited?: PossibleLocation) {
  const location = await addOrEditSelectedLocation(edited?.location)
  if (location === undefined) return undefined
  const others = edited?.location === location ? places : removeLocation(places, edited)
  return others.some((place) => place.location === location) ? others : sortPossibleLocations([...others, { location }])
}

const removeLocation = (places: PossibleLocation[], removed?: PossibleLocation) =>
  places.filter((place) => toRaw(place) !== toRaw(removed))

/** The places of events and of calendar entries. */
export const ZvAddLocationService = { addOrEditLocation, addOrEditSelectedLocation, removeLocation }
