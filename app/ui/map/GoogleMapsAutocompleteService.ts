import type { Id } from '@/shell/records'
import { mapProvider, type PlacePrediction } from './mapProvider'

export interface PlaceSuggestion {
  placeId: Id
  description: string
}

/** Whoever pauses this long has typed something worth searching for, in milliseconds. */
const PAUSE = 350

let waiting: ReturnType<typeof setTimeout> | undefined

/**
 * Places that match what is typed, asked for at the first pause. Resolves with nothing for an empty text. A call that a
 * later one replaces never settles, so that no old list can take the place of a new one.
 */
function getPlaces(text?: string) {
  clearTimeout(waiting)
  return new Promise<PlaceSuggestion[] | undefined>((resolve, reject) => {
    const mine = setTimeout(async () => {
      try {
        const places = text ? (await mapProvider.findPlaces(text)).map(toSuggestion) : undefined
        if (mine === waiting) resolve(places)
      } catch (error) {
        if (mine === waiting) reject(error)
      }
    }, PAUSE)
    waiting = mine
  })
}

/** The country goes without saying, unless there is little else. */
const toSuggestion = ({ placeId, terms }: PlacePrediction): PlaceSuggestion => ({
  placeId,
  description: (terms.length > 2 ? terms.slice(0, -1) : terms).join(', '),
})

export const GoogleMapsAutocompleteService = { getPlaces }
