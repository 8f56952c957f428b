import { isHidden } from './hiddenFiles'

const entriesIn = (folder: FileSystemDirectoryEntry) =>
  new Promise<FileSystemEntry[]>((resolve, reject) => {
    const reader = folder.createReader()
    const all: FileSystemEntry[] = []
    // The reader gives at most 100 entries at a time.
    const readOn = () =>
      reader.readEntries((entries) => {
        all.push(...entries)
        if (entries.length) readOn()
        else resolve(all)
      }, reject)
    readOn()
  })

async function filesIn(entry: FileSystemEntry): Promise<File[]> {
  if (entry.isFile)
    return [await new Promise<File>((resolve, reject) => (entry as FileSystemFileEntry).file(resolve, reject))]
  const entries = await entriesIn(entry as FileSystemDirectoryEntry)
  return (await Promise.all(entries.filter(({ name }) => !isHidden(name)).map(filesIn))).flat()
}

/** The files that were dropped or pasted, with those in dropped folders. Has to be called while the event lasts. */
export async function droppedFiles(data: DataTransfer | null): Promise<File[]> {
  const files = [...(data?.files ?? [])]
  const entries = [...(data?.items ?? [])].flatMap((item) => item.webkitGetAsEntry?.() ?? [])
  if (!entries.some(({ isDirectory }) => isDirectory)) return files
  return (await Promise.all(entries.map(filesIn))).flat()
}
