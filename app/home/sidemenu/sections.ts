import { defineAsyncComponent, type Component } from 'vue'
import { installed, menuSectionNames, type LoadScreen } from '@/shell/Subject'

const component = (load: LoadScreen) => defineAsyncComponent(load as () => Promise<Component>)

/** What the left menu shows: the sections of all subjects in their order. */
export const sections = menuSectionNames.flatMap((name) => {
  const load = installed.find(({ menu }) => menu?.[name])?.menu![name]
  return load ? [{ name, section: component(load) }] : []
})
export const favorites = installed.flatMap((subject) => (subject.favorites ? [component(subject.favorites)] : []))
