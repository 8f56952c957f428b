import { ref } from 'vue'
import { useBusy } from '@/ui/blocks/useBusy'
import { useForm } from '@/ui/blocks/form'
import { explainFailure } from '../registration/explainFailure'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { BASE_CONFIG } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { router } from '@/shell/router'
import { StartService } from '@/shell/session/StartService'
import { useViewEvents } from '@/shell/useViewEvents'

/** Finds the organisation of a visitor. */
export function useStartController() {
  const form = useForm()
  const tenantName = ref('')
  const { isLoading, busy } = useBusy()
  const message = ref<string>()

  /** The last organisation's name, whose record can arrive when somebody has typed another one. */
  let suggested = ''
  TenantConfigurationService.getAndNotifyTenantProperties(
    'start',
    ({ tenantName: name = '' }) => {
      if (tenantName.value === suggested) tenantName.value = name
      suggested = name
    },
    true,
  )

  // The organisation is known: it is the last one, or that of the link which needs a sign-in.
  appEvents.use('user:wants-sign-in', () => void router.push({ name: 'switch' }))

  useViewEvents({
    entered() {
      StartService.onAppStartLoggedOut()
      // A build for one organisation has nothing to look for.
      const { features, settings } = BASE_CONFIG
      if (!features.tenantKeyRequired && settings.serverTenantKey) void router.replace({ name: 'switch' })
    },
  })

  const getTenantPropertiesFromServerViaTenantName = () =>
    busy(async () => {
      if (!(await form.submit())) return
      message.value = undefined
      try {
        await TenantConfigurationService.getTenantPropertiesFromServerViaTenantName(tenantName.value.trim())
        await router.push({ name: 'switch' })
      } catch (error) {
        message.value = ServerErrorService.notFound(error)
          ? t('signin.error.incorrect_tenant_key')
          : explainFailure(error, 'StartController')
      }
    })

  return { form, tenantName, isLoading, message, getTenantPropertiesFromServerViaTenantName }
}
