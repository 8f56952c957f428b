import { fileURLToPath } from 'node:url'
import { quasar } from '@quasar/vite-plugin'
import vue from '@vitejs/plugin-vue'
import type { InlineConfig, Plugin } from 'vite'

/** The settings with which tests build a page of their own; a script given as text becomes its `page-script`. */
export const pageBuild = (script?: string) =>
  ({
    configFile: false,
    logLevel: 'error',
    plugins: [vue(), quasar({ autoImportComponentCase: 'pascal' }), pageScript(script)],
    resolve: { alias: { '@': fileURLToPath(new URL('..', import.meta.url)).replace(/\/$/, '') } },
    define: { __PROFILE__: '"tellimora"', __TARGET__: '"browser"', __BACKEND__: 'undefined', __DEVELOPMENT__: 'false' },
  }) satisfies InlineConfig

const pageScript = (script: string | undefined): Plugin => ({
  name: 'page-script',
  resolveId: (id) => (id === 'page-script' ? id : undefined),
  load: (id) => (id === 'page-script' ? script : undefined),
})
