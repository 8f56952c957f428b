import { readSheet } from './readSheet'

/** Reads sheets beside the page, which stays usable: thousands of rows take seconds on a slow computer. */
addEventListener('message', ({ data }: MessageEvent<Uint8Array>) => {
  try {
    postMessage({ sheet: readSheet(data) })
  } catch (error) {
    postMessage({ error })
  }
})
