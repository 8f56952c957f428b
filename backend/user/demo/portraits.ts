import { initialsPicture, setPicture } from '../../document/ownPictures'
import type { Tenant } from '../../frame/tenant'

const WITHOUT_PICTURE = new Set(['u7', 'u8', 'u9', 'u15'])

/** Initials for nearly everybody: some people never upload a picture. */
export function addPortraits(tenant: Tenant) {
  for (const { id, firstname = '', lastname = '', alias = '' } of tenant.users.values()) {
    const number = Number(id.slice(1))
    if (WITHOUT_PICTURE.has(id) || (number >= 16 && number % 8 === 0)) continue
    setPicture(tenant, `user ${id}`, initialsPicture(`${firstname} ${lastname}`.trim() || alias, number))
  }
}
