import { defineAsyncComponent, type Component } from 'vue'
import type { LoadScreen } from '@/shell/Subject'
import { userServices } from '@/shell/subjects'

/** A part of the frame that shows what the services of users hold: it comes when these have started. */
export const withServices = (load: LoadScreen) =>
  defineAsyncComponent(async () => {
    const [component] = await Promise.all([load(), userServices.started])
    return component as Component
  })
