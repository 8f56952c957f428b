import { shallowRef, type ShallowRef } from 'vue'
import type { TenantProperties } from './TenantProperties'

/** The one record in use; empty until the first has been applied. Only `TenantConfigurationService` replaces it. */
export const tenant = shallowRef<TenantProperties>({})

/** The organisation's configuration for screens: templates follow every change. */
export const useTenant = (): Readonly<ShallowRef<TenantProperties>> => tenant
