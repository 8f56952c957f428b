/*
 * Answers the map provider's questions from a fixed list of places held in memory. Searches
 * compare words in their normal form, the typed ones as well as those of the address, and
 * findPosition builds on findPlaces before it falls back to a town. The functions are async to fit
 * the provider's interface, though nothing here waits.
 */
import type { Id } from '@/shell/records'
import { normalForm } from '../../utilities/normalForm'
import type { PlaceDetails, PlacePrediction, Position } from '../mapProvider'

const countries = { DE: 'Deutschland', AT: 'Österreich', CH: 'Schweiz' }

const place = (
  googlePlaceId: Id,
  street: string,
  streetNumber: string,
  locality: string,
  countryCode: keyof typeof countries,
  latitude: number,
  longitude: number,
) => ({ googlePlaceId, street, streetNumber, locality, countryCode, latitude, longitude })

const places = [
  place('place-1', 'Hafenstraße', '12', 'Hamburg', 'DE', 53.5461, 9.9661),
  place('place-2', 'Am Kai', '3', 'Hamburg', 'DE', 53.5437, 9.9995),
  place('place-3', 'Lindenweg', '8', 'Berlin', 'DE', 52.5163, 13.3777),
  place('place-4', 'Parkallee', '21', 'Berlin', 'DE', 52.5075, 13.4251),
  place('place-5', 'Ringgasse', '5', 'Wien', 'AT', 48.2082, 16.3738),
  place('place-6', 'Isarweg', '17', 'München', 'DE', 48.1351, 11.582),
  place('place-7', 'Domplatz', '1', 'Köln', 'DE', 50.9413, 6.9583),
  place('place-8', 'Messeallee', '40', 'Leipzig', 'DE', 51.3397, 12.3731),
  place('place-9', 'Seestrasse', '9', 'Zürich', 'CH', 47.3769, 8.5417),
  place('place-10', 'Murgasse', '2', 'Graz', 'AT', 47.0707, 15.4395),
]

/** One place in each town. */
export const towns = [...new Map(places.map((entry) => [entry.locality, entry])).values()]

/**
 * From the most specific to the country, which has to stay last: the suggestions drop the last of
 * three terms.
 */
const termsOf = ({ street, streetNumber, locality, countryCode }: (typeof places)[number]) => [
  `${street} ${streetNumber}`,
  locality,
  countries[countryCode],
]

/** Each typed word must begin a word of the address. */
export async function findPlaces(text: string): Promise<PlacePrediction[]> {
  const typed = wordsOf(text)
  return places
    .map((entry) => ({ placeId: entry.googlePlaceId, terms: termsOf(entry) }))
    .filter(({ terms }) => {
      const words = wordsOf(terms.join(' '))
      // Without any typed word this holds for every place, so an empty text finds the whole list.
      return typed.every((start) => words.some((word) => word.startsWith(start)))
    })
}
const wordsOf = (text: string) =>
  normalForm(text)
    .split(/[\s,]+/)
    .filter(Boolean)

export async function getPlaceDetails(placeId: Id): Promise<PlaceDetails> {
  const found = places.find(({ googlePlaceId }) => googlePlaceId === placeId)
  if (!found) throw new Error(`There is no place ${placeId}`)
  // A copy, so that changes to the answer don't reach the list.
  return { ...found }
}

/** The address itself, or else the town that it names. */
export async function findPosition(address: string): Promise<Position | undefined> {
  // Without this check an address of blanks or commas would match everything and lie at the first
  // place.
  const [exact] = wordsOf(address).length ? await findPlaces(address) : []
  const words = wordsOf(address)
  // "Hafenstraße 99, Hamburg" has no exact match, as no word there begins with 99; the town's name
  // then leads to the first place listed in Hamburg. Without a known town the result is undefined.
  const found = places.find(({ googlePlaceId, locality }) =>
    exact ? googlePlaceId === exact.placeId : words.includes(normalForm(locality)),
  )
  return found && { latitude: found.latitude, longitude: found.longitude }
}
