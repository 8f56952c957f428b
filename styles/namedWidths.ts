import type { Plugin } from 'vite'
import { mediaWidths } from '../app/ui/screen/widths.ts'

/** Style sheets name the widths of phones and tablets, as in `@media (--phone)`: browsers get the figures. */
export const namedWidths = (): Plugin => ({
  name: 'named-widths',
  enforce: 'pre',
  transform: {
    filter: { id: /\.css$/, code: /@media[^{]*\(--/ },
    handler(code) {
      const widthOf = (name: string) => mediaWidths[name] ?? this.error(`No width of the window is called ${name}.`)
      return code.replace(/@media[^{]*/g, (query) => query.replace(/\(--[\w-]+\)/g, widthOf))
    },
  },
})
