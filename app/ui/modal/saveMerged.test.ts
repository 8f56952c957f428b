/*
 * Runs `saveMerged` against a server made of two callbacks, `load` and `send`, and counts the
 * questions about replaced text.
 */
import { expect, it, vi } from 'vitest'
import { isReplacing } from '@/tenant/mergeChanges'
import { saveMerged } from './saveMerged'
import { ZvPopupService } from './ZvPopupService'

const before = { name: 'Quay', text: 'Old' }

it.each([
  ['only they have written it', { name: 'Quay 4', text: 'Old' }, 0, 'Second'],
  ['the user has written it too', { name: 'Quay', text: 'Own' }, 2, 'Own'],
])('what others write while a question is open: %s', async (_case, edited, questions, text) => {
  const ask = vi.spyOn(ZvPopupService, 'confirm').mockResolvedValue(true)
  // Where the user has written the text too, First and Second each bring a question, and the third
  // load, Second again, is sent. Otherwise `confirm` alone causes another load.
  const versions = ['First', 'Second']
  const saved = await saveMerged({
    before,
    edited,
    load: async () => ({ ...before, text: versions.shift() ?? 'Second' }),
    isReplacing,
    confirm: () => Promise.resolve(true),
    send: async (merged) => merged,
  })
  expect(saved).toEqual({ ...edited, text })
  expect(ask).toHaveBeenCalledTimes(questions)
  ask.mockRestore()
})

it('what the server has of a save whose answer got lost is no change of somebody else', async () => {
  const ask = vi.spyOn(ZvPopupService, 'confirm').mockResolvedValue(true)
  const opened = { name: 'Quay', isPublic: false }
  let stored = opened
  const save = (edited: typeof opened, answer: () => unknown) =>
    saveMerged({
      before: opened,
      edited,
      load: async () => stored,
      send: async (merged) => ((stored = merged), answer()),
    })
  // The server keeps Pier and true, though the save fails. The next save starts from the same
  // `opened`, so its `isPublic: false` looks untouched unless the stored values count as the
  // user's own.
  await expect(save({ name: 'Pier', isPublic: true }, () => Promise.reject({ status: 0 }))).rejects.toBeTruthy()
  const second = { name: 'Harbour', isPublic: false }
  await save(second, () => true)
  expect(stored).toEqual(second)
  expect(ask).not.toHaveBeenCalled()
  ask.mockRestore()
})
