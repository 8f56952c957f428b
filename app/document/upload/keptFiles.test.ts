/*
 * Follows kept files through a change of users, with a map in place of the database. A file stays
 * as long as written words name it, whoever is signed in, but only its owner finds it.
 */
import { expect, test, vi } from 'vitest'
import { writtenWords } from '@/shell/session/writtenWords'
import { Database } from '@/shell/storage/Database'
import { zvStorage } from '@/shell/storage/zvStorage'
import * as keptFiles from './keptFiles'

const stored = new Map<string, { key: string; value: unknown }>()
vi.spyOn(Database, 'get').mockImplementation(async (key) => stored.get(key))
vi.spyOn(Database, 'getKeys').mockImplementation(async (start) =>
  [...stored.keys()].filter((key) => key.startsWith(start)),
)
vi.spyOn(Database, 'put').mockImplementation(async (record) => void stored.set(record.key, record))
vi.spyOn(Database, 'remove').mockImplementation(async (key) => void stored.delete(key))

test('files wait with the words of their owner, also those that an older version has stored, and go with them', async () => {
  const find = (name: string) => keptFiles.find(name).then((file) => file?.name)
  // This key has no owner in it, so `find` gets there only by its second look into the database.
  stored.set('file/1.5', { key: 'file/1.5', value: new File(['Words'], 'old.pdf') })
  writtenWords.belongTo('lea')
  const name = keptFiles.keep(new File(['Words'], 'new.pdf'))
  zvStorage.set('newMessage/g1', { addedDocuments: [{ keptAs: name }, { keptAs: '1.5' }] })

  writtenWords.belongTo('tom')
  await keptFiles.dropForgotten()
  // Tom's key differs from Lea's, so he finds nothing, though `dropForgotten` has spared her file.
  expect(await find(name)).toBeUndefined()
  writtenWords.forget()

  writtenWords.belongTo('lea')
  expect([await find(name), await find('1.5')]).toEqual(['new.pdf', 'old.pdf'])
  zvStorage.set('newMessage/g1', undefined)
  await keptFiles.dropForgotten()
  // The old file is held under Lea's key but stored under the one without an owner; both end in
  // "1.5", so both go.
  expect([...stored.keys()].filter((key) => key.startsWith('file/'))).toEqual([])
})
