import { Config } from '@/shell/config'

/** People write with keys of their own: the cursor in the text opens no keyboard over the page. */
export const hasKeys = () => !Config.isMobileOrTablet && !matchMedia('(pointer: coarse)').matches
