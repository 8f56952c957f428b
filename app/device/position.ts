/** How long the device may look for itself, in milliseconds. */
const TIMEOUT = 20_000

/** Where the device is, in degrees. Fails when the user doesn't allow it or the device can't tell. */
const find = () =>
  new Promise<{ latitude: number; longitude: number }>((resolve, reject) => {
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude } }) => resolve({ latitude, longitude }),
      ({ code, message }) => reject(new Error(`No position (${code}): ${message}`)),
      { timeout: TIMEOUT },
    )
  })

export const position = { find }
