import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { MapPin, MapView as Viewport, Position } from '@/ui/map/mapProvider'
import { nameOf } from '@/user/custom-fields/customFields'
import type { MapEntry, MapEntryInfo, MapView } from '../data/Map'

/** The colour of a location whose type the map no longer has. */
const NO_COLOR = '#888888'

/** What a location says in the user's language, whole: an empty field there stays empty. */
export const infoOf = ({ infos }: Pick<MapEntry, 'infos'>): MapEntryInfo | undefined =>
  infos[ZvLanguageService.getLanguage()] ?? infos[ZvLanguageService.getFallbackLanguage()] ?? Object.values(infos)[0]

export function typeOf({ types }: Pick<MapView, 'types'>, { typeId }: Pick<MapEntry, 'typeId'>) {
  const type = types.find((one) => one.typeId === typeId)
  return { name: nameOf(type?.names ?? {}), color: type?.color ?? NO_COLOR }
}

/**
 * Moves a location by up to 3.5 m, so that several at one address can be told apart. The same one is always moved
 * alike, or its pin would jump with each change.
 */
function offsetOf(id: string) {
  let hash = 7
  for (const letter of id) hash = Math.imul(hash ^ letter.charCodeAt(0), 0x5bd1e995) ^ (hash >>> 13)
  const part = (bits: number) => ((bits & 0xffff) / 0x8000 - 1) / 32_000
  return { latitude: part(hash), longitude: part(hash >>> 16) }
}

export function pinsOf(map: Pick<MapView, 'types' | 'entries'>): MapPin[] {
  const types = new Map(map.types.map((type) => [type.typeId, typeOf(map, type)]))
  return map.entries.flatMap((entry) => {
    const info = infoOf(entry)
    if (!info || !Number.isFinite(Number(info.latitude)) || !Number.isFinite(Number(info.longitude))) return []
    const { name, color } = types.get(entry.typeId) ?? { name: '', color: NO_COLOR }
    const offset = offsetOf(entry.entryId)
    return {
      id: entry.entryId,
      title: info.title,
      color,
      sign: [...name][0],
      latitude: Number(info.latitude) + offset.latitude,
      longitude: Number(info.longitude) + offset.longitude,
    }
  })
}

/** The place of a latitude on a flat world, which ends at half of the pole's distance. */
function mercator(latitude: number) {
  const sine = Math.sin((latitude * Math.PI) / 180)
  return Math.max(-Math.PI, Math.min(Math.PI, Math.log((1 + sine) / (1 - sine)) / 2)) / 2
}

/** The part of the world in which all positions lie, on a screen of this size. */
export function viewOf(positions: Position[], screen: { width: number; height: number }): Viewport {
  if (!positions.length) return { latitude: 0, longitude: 0, zoom: 8 }
  const latitudes = positions.map(({ latitude }) => latitude)
  const longitudes = positions.map(({ longitude }) => longitude)
  const [south, north] = [Math.min(...latitudes), Math.max(...latitudes)]
  const [west, east] = [Math.min(...longitudes), Math.max(...longitudes)]
  if (south === north || west === east) return { latitude: south, longitude: east, zoom: 8 }

  const zoomFor = (pixels: number, part: number) => Math.floor(Math.log2((0.8 * pixels) / 256 / part))
  const zoom = Math.min(
    zoomFor(screen.height, (mercator(north) - mercator(south)) / Math.PI),
    zoomFor(Math.min(1100, screen.width), (east - west) / 360),
    21,
  )
  return { latitude: (south + north) / 2, longitude: (west + east) / 2, zoom }
}
