/** How long the device may look for itself, in milliseconds. */
const TIMEOUT = 20_000

/** Why there is no position: as `code` browsers give 1 when the user doesn't allow it, else the device can't tell. */
export class PositionError extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(`No position (${code}): ${message}`)
  }
}

/** Where the device is, in degrees. Fails with a `PositionError`. */
const find = () =>
  new Promise<{ latitude: number; longitude: number }>((resolve, reject) => {
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude } }) => resolve({ latitude, longitude }),
      ({ code, message }) => reject(new PositionError(code, message)),
      { timeout: TIMEOUT },
    )
  })

export const position = { find }
