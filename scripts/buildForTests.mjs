// Everything that the journeys in the browser run against.
import { buildApp, buildBackend } from './setup.mjs'

buildApp()
buildBackend()
buildApp('dist-test/multi', { PROFILE: 'multi' })
buildApp('dist-test/device', { TARGET: 'device', BACKEND: 'same-origin' })
