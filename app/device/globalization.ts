/** The preferred language as a tag such as "de-AT"; the device's web view passes on the device's own. */
export const preferredLanguage = (): Promise<string> => Promise.resolve(navigator.language)
