/**
 * Declares for TypeScript what setup.mjs exports to prepare a clone: packages, builds, and the
 * browsers and nginx for tests.
 */
export function install(): void
export function buildApp(outDir?: string, env?: Record<string, string>): void
export function buildBackend(): void
export function findChromium(): string | undefined
export function provideChromium(): string
export function missingEngines(): { names: string[]; packages: string }
export function provideOtherEngines(): Promise<void>
export function findNginx(): string
