/*
 * Gives `droppedFiles` plain objects in place of the browser's entries, and tries `isHidden` on
 * bare paths.
 */
import { expect, test } from 'vitest'
import { droppedFiles } from './droppedFiles'
import { isHidden } from './hiddenFiles'

const file = (name: string) => ({
  name,
  isFile: true,
  isDirectory: false,
  file: (resolve: (file: File) => void) => resolve(new File(['x'], name)),
})
function folder(name: string, entries: { name: string }[]) {
  // The empty second part ends the reading, as `entriesIn` asks again until it gets nothing.
  const parts = [entries, []]
  const readEntries = (resolve: (entries: { name: string }[]) => void) => resolve(parts.shift()!)
  return { name, isFile: false, isDirectory: true, createReader: () => ({ readEntries }) }
}

test('a dropped folder brings what its owner sees in it', async () => {
  const hidden = ['~$Plan.docx', '.DS_Store', 'Thumbs.db', 'desktop.ini'].map(file)
  // ".env" was dropped by itself, and names are only filtered inside folders, so it comes along.
  // "~May.xlsx" stays too: it takes "~$" to hide a name.
  const dropped = [folder('Plans', [file('Plan.docx'), ...hidden, folder('2027', [file('~May.xlsx')])]), file('.env')]
  const items = dropped.map((entry) => ({ webkitGetAsEntry: () => entry }))
  const files = await droppedFiles({ files: [], items } as unknown as DataTransfer)
  expect(files.map(({ name }) => name)).toEqual(['Plan.docx', '~May.xlsx', '.env'])
  const paths = ['.git/config', '2027/~$Plan.docx', '2027/May.xlsx', '']
  expect(paths.map(isHidden)).toEqual([true, true, false, false])
})
