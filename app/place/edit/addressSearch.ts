import { reactive, watch } from 'vue'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { mapProvider, type Position } from '@/ui/map/mapProvider'
import { visibleText } from '@/ui/utilities/visibleText'
import type { MapEntryInfo } from '../data/Map'

/** What a location says in one language. Where it lies is only known once its address has been found. */
export type EditedInfo = Omit<MapEntryInfo, keyof Position> & Partial<Position>

const isPlaced = ({ latitude, longitude }: EditedInfo) => latitude !== undefined && longitude !== undefined
export const isComplete = (info: EditedInfo) =>
  Boolean(visibleText(info.title) && visibleText(info.address) && isPlaced(info))

/** `unknown`: there is no such place. `failed`: nobody could be asked. */
type Problem = 'unknown' | 'failed'

/** Finds out where the addresses of a location lie, in each language by itself, whenever one is another one. */
export function useAddressSearch(infos: () => Record<string, EditedInfo>) {
  const problems = reactive<Record<string, Problem | undefined>>({})
  const running = new Map<string, Promise<void>>()

  async function search(language: string, info: EditedInfo) {
    const { address } = info
    delete problems[language]
    if (!address.trim()) return
    const isOld = () => infos()[language] !== info || info.address !== address
    try {
      const found = await mapProvider.findPosition(address)
      if (isOld()) return
      if (found) Object.assign(info, found)
      else problems[language] = 'unknown'
    } catch (error) {
      zvRemoteLogger.error('AddOrEditLocationController: Error finding an address', error)
      if (!isOld()) problems[language] = 'failed'
    }
  }
  function start(language: string) {
    const info = infos()[language]
    if (info && !isPlaced(info)) running.set(language, search(language, info))
  }

  watch(
    () => Object.entries(infos()).map(([language, { address }]) => [language, address] as const),
    (addresses, before = []) => {
      const known = new Map(before)
      for (const [language, address] of addresses) {
        const info = infos()[language]!
        // The old place is none of the new address.
        if (known.has(language) && known.get(language) !== address) {
          delete info.latitude
          delete info.longitude
        }
        if (known.get(language) !== address) start(language)
      }
    },
    { immediate: true, flush: 'sync' },
  )

  return {
    problemOf: (language: string) => problems[language],
    /** Asks again where an answer has failed, and waits for all of them. */
    async finish() {
      for (const language of Object.keys(infos())) if (problems[language] === 'failed') start(language)
      await Promise.all(running.values())
    },
  }
}
