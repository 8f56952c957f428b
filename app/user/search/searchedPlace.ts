/** A place near which people are searched for, as the form of the advanced search holds it. */
export interface SearchedPlace {
  name: string
  latitude: number
  longitude: number
  kilometres: number
}

/** The form holds all its values as texts. */
export const placeOf = (value: string | undefined) => (value ? (JSON.parse(value) as SearchedPlace) : undefined)

/** What the server takes: the place without its name, in letters that can stand in an address. */
export function toPlaceFilter(value: string) {
  const { latitude, longitude, kilometres } = placeOf(value)!
  const text = JSON.stringify({ latitude, longitude, distance: kilometres * 1000, type: 'DISTANCE' })
  return btoa(text).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '')
}
