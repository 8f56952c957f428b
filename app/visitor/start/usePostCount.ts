import { computed, onScopeDispose, ref } from 'vue'
import { getDefaultDashboardArticleCount } from '@/channel/defaultArticleCount'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ZvScreenDimensionsService } from '@/ui/screen/ZvScreenDimensionsService'

/** How many posts the visitors' start page shows on a screen of this width. */
export function usePostCount() {
  const isSmall = ref(false)
  const measure = (_width: number, _height: number, _isPhone: boolean, _isTablet: boolean, isDesktop: boolean) =>
    void (isSmall.value = !isDesktop)
  ZvScreenDimensionsService.onInitAndResize(measure)
  onScopeDispose(() => ZvScreenDimensionsService.removeCallback(measure))

  return computed(() => {
    const tenant = TenantConfigurationService.getTenantProperties()
    const { desktop, mobile } = getDefaultDashboardArticleCount()
    return isSmall.value ? tenant.dashboardArticleMobileCount || mobile : tenant.dashboardArticleDesktopCount || desktop
  })
}
