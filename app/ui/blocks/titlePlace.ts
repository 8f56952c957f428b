import { inject, provide, shallowRef, type InjectionKey, type ShallowRef } from 'vue'

const KEY: InjectionKey<ShallowRef<HTMLElement | null>> = Symbol('title')

/** To be called by a frame whose bar can have a place for the title of the screen. */
export const provideTitlePlace = () => provide(KEY, shallowRef(null))

/** That place, while there is one: phones have it. */
export const useTitlePlace = () => inject(KEY, undefined)
