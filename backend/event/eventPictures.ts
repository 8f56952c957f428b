import { Hono } from 'hono'
import { readUpload } from '../document/files'
import { answerWith, WIDTHS } from '../document/imageService'
import { findPicture, setPicture, uploadedPicture } from '../document/ownPictures'
import type { CallEnv } from '../frame/call'
import { raiseGroupBadge } from '../notification/badges'
import { eventOfCall, ownEventOfCall } from './eventOfCall'
import { touchEvent } from './events'

/** The part of the image service that shows and takes the pictures of events. */
export const eventPictures = new Hono<CallEnv>()

eventPictures.get('/group/:groupId/event/:eventId/preview', (call) => {
  const { tenant, event } = eventOfCall(call)
  return answerWith(call, findPicture(tenant, `event ${event.id}`), WIDTHS.preview!)
})

eventPictures.post('/group/:groupId/event/:eventId', async (call) => {
  ownEventOfCall(call)
  const picture = uploadedPicture(await readUpload(call))
  const { tenant, me, event } = ownEventOfCall(call) // the rights may have changed during the upload
  setPicture(tenant, `event ${event.id}`, picture)
  touchEvent(tenant, event)
  // The chat has its line from the save before; the badge makes those look again who were faster than the picture.
  const key = event.state === 'VOTE' ? 'eventUpdatedVote' : 'eventUpdatedFinalized'
  if (event.published) raiseGroupBadge(tenant, event.groupId, key, event.id, me.id)
  return call.json({})
})
