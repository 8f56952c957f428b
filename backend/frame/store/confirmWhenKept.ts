import { createMiddleware } from 'hono/factory'
import { onlyAsks, refuse, type CallEnv } from '../call'
import type { Store } from './store'

/** Whoever signs in can do so when nothing can be kept, to read at least. */
const SIGN_IN = /\/authentication\/v1\/login/

/**
 * Answers leave when what they confirm is kept. What can't be kept is refused: clients try it again. Others never see it, so
 * who reads waits until nothing is being written.
 */
export const confirmWhenKept = (store: Store) =>
  createMiddleware<CallEnv>(async (call, next) => {
    const refuseNow = () => refuse(503, 'nothing can be kept')
    if (onlyAsks(call)) {
      await store.settled()
      await next()
      const changed = call.get('alsoChanges')
      if (changed) await store.changed().catch(() => changed === 'who has read it' || refuseNow())
      return
    }
    const uploads: Awaited<ReturnType<Store['addUpload']>>[] = []
    call.set('keepUpload', async (bytes) => {
      const upload = await store.addUpload(bytes).catch((error: Error) => {
        console.error(`An upload can't be kept: ${error.message}`)
        return refuseNow()
      })
      uploads.push(upload)
      return upload.content
    })
    try {
      await next()
      await store.changed().catch(() => SIGN_IN.test(call.req.path) || refuseNow())
    } finally {
      for (const { letGo } of uploads) letGo()
    }
  })
