import type { Protection } from '@/shell/records'
import type { MultiSelectAttribute } from './TenantProperties'

type Option = Pick<MultiSelectAttribute, 'writeProtection' | 'executeFunctionSetRoleSuperior'>

/** Who may give an option to somebody. One that makes superiors is never for all, who would take the role for themselves. */
export const giversOf = ({ writeProtection, executeFunctionSetRoleSuperior: isRole }: Option): Protection =>
  isRole && !writeProtection?.length ? ['SUPERIOR'] : writeProtection
