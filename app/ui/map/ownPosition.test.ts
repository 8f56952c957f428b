/*
 * Checks that of two overlapping calls to locate the later one counts: the first fails after the
 * second has its position, and must neither report an error nor disturb the pin.
 */
import { expect, test, vi } from 'vitest'
import { position, PositionError } from '@/device/position'
import { later } from '@/testing/later'
import { NotificationFactory } from '../modal/NotificationFactory'
import { useOwnPosition } from './ownPosition'

test('whoever has closed the question for the position can ask again, and hears of that answer alone', async () => {
  const closed = later<{ latitude: number; longitude: number }>()
  const told = vi.spyOn(NotificationFactory, 'error')
  // The first call stays open until the test rejects it below.
  const find = vi.spyOn(position, 'find').mockReturnValueOnce(closed.promise)
  const { pin, isLocating, locate } = useOwnPosition()
  const first = locate()
  find.mockResolvedValueOnce({ latitude: 53.5, longitude: 10 })
  expect(await locate()).toMatchObject({ latitude: 53.5 })

  closed.reject(new PositionError(1, 'The question has gone'))
  expect(await first).toBeUndefined()
  expect([pin.value?.latitude, isLocating.value, told.mock.calls]).toEqual([53.5, false, []])
})
