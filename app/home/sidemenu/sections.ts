import { installed, menuSectionNames, type LoadScreen } from '@/shell/Subject'
import { allWithServices } from '../withServices'

const loads = menuSectionNames.flatMap((name): { name: typeof name; load: LoadScreen }[] => {
  const load = installed.find(({ menu }) => menu?.[name])?.menu![name]
  return load ? [{ name, load }] : []
})
const loaded = allWithServices(loads.map(({ load }) => load))

/** What the left menu shows: the sections of all subjects in their order. */
export const sections = loads.map(({ name }, index) => ({ name, section: loaded[index]! }))
export const favorites = allWithServices(
  menuSectionNames.flatMap((name) => installed.flatMap((subject) => subject.favorites?.[name] ?? [])),
)
