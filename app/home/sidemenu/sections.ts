import { installed, menuSectionNames } from '@/shell/Subject'
import { withServices } from '../withServices'

/** What the left menu shows: the sections of all subjects in their order. */
export const sections = menuSectionNames.flatMap((name) => {
  const load = installed.find(({ menu }) => menu?.[name])?.menu![name]
  return load ? [{ name, section: withServices(load) }] : []
})
export const favorites = installed.flatMap((subject) => (subject.favorites ? [withServices(subject.favorites)] : []))
