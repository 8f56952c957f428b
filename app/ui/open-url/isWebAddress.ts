/** A complete address of a page in the web. Anything else could run as a script in the app's own name. */
export const isWebAddress = (url = '') => /^\s*https?:\/\//i.test(url) && URL.canParse(url)
