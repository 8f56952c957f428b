import { defineAsyncComponent, type Component } from 'vue'
import { NotificationFactory } from './NotificationFactory'

/**
 * A part of a screen that loads when it is first shown. Its place stays empty when its code is lost on the way: the user
 * hears why, and what helps.
 */
export const partWhenNeeded = <Part extends Component>(
  load: () => Promise<{ default: Part }>,
  failed?: () => void,
): Part =>
  defineAsyncComponent<Part & (new () => never)>({
    loader: load as never,
    onError(_error, _retry, fail) {
      failed?.()
      NotificationFactory.unexpectedError()
      fail()
    },
  })
