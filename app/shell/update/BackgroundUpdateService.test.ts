/*
 * Checks that a notice about an event reaches its listener with the looked-up name, or with a
 * substitute when the lookup fails, and no longer after unsubscribing.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { upperLayers } from '../upperLayers'
import { BackgroundUpdateService } from './BackgroundUpdateService'

it('names the user in a notice about an event, until the subscription ends', async () => {
  const heard: string[] = []
  const stop = BackgroundUpdateService.listenToEventNew(({ userDisplayName }) => heard.push(userDisplayName))
  const names = vi.spyOn(upperLayers, 'userDisplayName')
  names.mockResolvedValueOnce('Ada').mockRejectedValueOnce({ status: 404 }).mockResolvedValueOnce('Bo')

  BackgroundUpdateService.notifyAboutEventNew('e', 'ada', 'g')
  BackgroundUpdateService.notifyAboutEventNew('e', 'gone', 'g')
  await vi.waitFor(() => expect(heard).toEqual(['Ada', 'unknown']))
  stop()
  BackgroundUpdateService.notifyAboutEventNew('e', 'bo', 'g')
  // The notice is sent only once the name lookup has settled: without this wait the count would be
  // right even with the handler still subscribed.
  await flushPromises()
  expect(heard).toHaveLength(2)
})
