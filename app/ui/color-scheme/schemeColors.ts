import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'

/** Stands for white in place of an index. */
export const WHITE = '-1'

export interface SchemeColor {
  color?: string
  /** The same colour, lighter. */
  light?: string
}

/** The organisation's background colours for groups and channels, in the order of their indexes. */
export function schemeColors(): SchemeColor[] {
  const { backgroundColorSchemeMerge = [], backgroundColorSchemeLightMerge = [] } =
    TenantConfigurationService.getTenantProperties()
  return backgroundColorSchemeMerge.map((color, index) => ({ color, light: backgroundColorSchemeLightMerge[index] }))
}

export const schemeColor = (index: string): SchemeColor =>
  index === WHITE ? { color: 'white', light: 'white' } : (schemeColors()[Number(index)] ?? {})
