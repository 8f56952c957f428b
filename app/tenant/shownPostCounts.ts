import type { TenantProperties } from './TenantProperties'

/** How many posts a start page shows on wide and on small screens, where nobody has chosen a number for the own device. */
export const shownPostCounts = (tenant: TenantProperties) => ({
  desktop: tenant.dashboardArticleDesktopCount || 4,
  mobile: tenant.dashboardArticleMobileCount || 2,
})
