import type { filesOf } from '../message/messageFiles'

const MOST = 50

/** The files that a quote shows: up to 50 pictures and as many others, of which a short quote shows only one. */
export function limitedFiles({ media, files }: ReturnType<typeof filesOf>, isShort = false) {
  const all = [...media, ...files]
  const others = all.filter(({ isImage }) => !isImage)
  const shown = [...all.filter(({ isImage }) => isImage).slice(0, MOST), ...others.slice(0, isShort ? 1 : MOST)]
  return {
    media: media.filter((file) => shown.includes(file)),
    files: files.filter((file) => shown.includes(file)),
    hasMore: others.length > (isShort ? 1 : MOST),
  }
}
