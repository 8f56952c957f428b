import { extend, is } from 'quasar'
import { TenantConfigurationService } from './TenantConfigurationService'
import { TenantDataService } from './TenantDataService'
import type { TenantProperties } from './TenantProperties'

/** The fields that differ in `edited`, also those that it no longer has. */
export function changesOf<T extends object>(before: T, edited: T): Partial<T> {
  const keys = [...new Set([...Object.keys(before), ...Object.keys(edited)])] as (keyof T)[]
  const changed = keys.filter((key) => !is.deepEqual(before[key], edited[key]))
  return Object.fromEntries(changed.map((key) => [key, edited[key]])) as Partial<T>
}

const isDerived = (key: string) => /(Default|Merge)$/.test(key)

/** What administrators can change of the record, as a copy of their own. The profile fields are saved one by one. */
export function editableOf({ tenantConfigProfileFieldResponseList: _fields, ...record }: TenantProperties) {
  const entries = Object.entries(record).filter(([key]) => !isDerived(key))
  return extend<TenantProperties>(true, {}, Object.fromEntries(entries))
}

/** The record as the server has it now. What is saved as a whole begins with it, so that others' changes hold. */
export const newestRecord = () =>
  TenantDataService.getTenantPropertiesFromServerViaTenantKey(
    TenantConfigurationService.getTenantProperties().tenantKey ?? '',
  )
