/*
 * Stores and serves the one picture of a post. The picture is kept under a name made from the
 * post's id, while `lastModifiedImage` on the post decides whether it is looked for at all. Both
 * reading routes end in answerPicture and differ only in whom they let through.
 */
import { Hono } from 'hono'
import { readUpload } from '../document/files'
import { answerWith } from '../document/imageService'
import { findPicture, setPicture, uploadedPicture, type OwnPicture } from '../document/ownPictures'
import { refuse, type Call, type CallEnv } from '../frame/call'
import { touch, type Tenant } from '../frame/tenant'
import { rewrittenPostOfCall } from './postCalls'
import { isPublicPost, postsOf, seenPostOfCall, type Post } from './posts'

/** Calls on the pictures that stand above posts. */
export const postPictures = new Hono<CallEnv>()

const WIDTH = 1200
/**
 * deletePost drops the picture under this same name; change both together, or pictures of deleted
 * posts stay behind.
 */
const nameOf = ({ id }: Post) => `post ${id}`
export const setPostPicture = (tenant: Tenant, post: Post, picture: OwnPicture) =>
  setPicture(tenant, nameOf(post), picture)

const answerPicture = (call: Call, tenant: Tenant, post: Post) =>
  answerWith(call, post.lastModifiedImage ? findPicture(tenant, nameOf(post)) : undefined, WIDTH)

postPictures.get('/channel/:channelId/article/:articleId/preview', (call) => {
  const { tenant, post } = seenPostOfCall(call)
  return answerPicture(call, tenant, post)
})

postPictures.get('/channel/:channelId/article/:articleId/public', (call) => {
  const { channelId, articleId } = call.req.param()
  // Visitors ask here without signing in, so the tenant comes straight from the call.
  const tenant = call.get('tenant')
  const post = postsOf(tenant).get(articleId)
  return post?.channelId === channelId && isPublicPost(post)
    ? answerPicture(call, tenant, post)
    : refuse(404, 'no picture')
})

postPictures.post('/channel/:channelId/article/:articleId/multipart', async (call) => {
  // Turns away those without the right before the upload is read.
  rewrittenPostOfCall(call)
  const picture = uploadedPicture(await readUpload(call))
  const { tenant, post } = rewrittenPostOfCall(call) // the rights may have changed during the upload
  setPostPicture(tenant, post, picture)
  touch(post)
  // Copied after touch, so that the picture's date equals the post's.
  post.lastModifiedImage = post.lastModified
  return call.json({})
})
