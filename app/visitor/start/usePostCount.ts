import { computed } from 'vue'
import { shownPostCounts } from '@/tenant/shownPostCounts'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { TABLET_WIDTH } from '@/ui/screen/widths'
import { useWindowUpTo } from '@/ui/screen/windowWidth'

/** How many posts the visitors' start page shows on a screen of this width. */
export function usePostCount() {
  const isSmall = useWindowUpTo(TABLET_WIDTH)
  return computed(
    () => shownPostCounts(TenantConfigurationService.getTenantProperties())[isSmall.value ? 'mobile' : 'desktop'],
  )
}
