import { upperLayers } from '../upperLayers'

let ready: Promise<void> | undefined

/** Settles when the device services can be used. Asks the platform once, whoever calls. */
export const zvPlatformReady = () => (ready ??= upperLayers.platformReady())
