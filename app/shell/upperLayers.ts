/**
 * What the shell asks of the layers above it. It may not import them; they fill in their operation while the app
 * starts (`app/start`). Until then the defaults here answer.
 */
export interface UpperLayers {
  /** Shows an error until the user closes it. */
  showError(body: string, title?: string): void
  /** Called when a signed-out start screen opens: nothing that the last user saw may stay. */
  clearViewCache(): void
  /** The key-value store of the device shell; absent in a browser. */
  nativeStore?: NativeStore
  /** Settles when the device shell is ready; in a browser the page is. */
  platformReady(): Promise<void>
  hideSplashScreen(): void
}

export interface NativeStore {
  get(key: string): Promise<string | null>
  set(key: string, value: string): Promise<void>
  remove(key: string): Promise<void>
}

export const upperLayers: UpperLayers = {
  showError: (body, title) => console.error(title, body),
  clearViewCache: () => undefined,
  platformReady: () => Promise.resolve(),
  hideSplashScreen: () => undefined,
}
