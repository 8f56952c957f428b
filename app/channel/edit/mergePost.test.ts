// @vitest-environment node
import { useBackend } from '@/testing/backend'
import { extend } from 'quasar'
import { expect, it, vi } from 'vitest'
import { popups } from '@/ui/modal/popups'
import type { Article } from '../data/Channel'
import { ContentDataService } from '../data/ContentDataService'
import { mergePost } from './mergePost'

const backend = useBackend()

it('of two who edit one post nobody undoes what the other has written, unless they want to', async () => {
  await backend.signInHere('lea')
  const [before] = await ContentDataService.loadChannelArticlesInStatePublished('c1', undefined, 1)
  const change = (edit: (texts: Article['languages'][string]) => void) => {
    const post = extend<Article>(true, {}, before)
    edit(post.languages.de!)
    return post
  }
  const body = change((texts) => void (texts.contentText = '<p>Von Mara</p>'))
  const path = `content/v1/channel/c1/article/${before!.id}`
  await backend.cause('act', { userId: 'u1', action: 'call', method: 'PUT', path, body })

  const renamed = await mergePost(
    before!,
    change((texts) => void (texts.heading = 'Von Lea')),
  )
  expect(renamed?.languages.de).toMatchObject({ heading: 'Von Lea', contentText: '<p>Von Mara</p>' })

  const rewritten = mergePost(
    before!,
    change((texts) => void (texts.contentText = '<p>Von Lea</p>')),
  )
  const question = await vi.waitUntil(() => popups[0])
  question.answer(false)
  expect(await rewritten).toBeUndefined()
})
