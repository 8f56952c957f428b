/*
 * Sets a drawn portrait for a tenant's users, seeded by the number in their id, so that a person
 * keeps one face.
 */
import { drawnPicture, setPicture } from '../../document/ownPictures'
import type { Tenant } from '../../frame/tenant'

const WITHOUT_PICTURE = new Set(['u7', 'u8', 'u9', 'u15'])

/** A face for nearly everybody: some people never upload a picture. */
export function addPortraits(tenant: Tenant) {
  for (const { id, firstname = '' } of tenant.users.values()) {
    const number = Number(id.slice(1))
    // From 16 on, multiples of 8 are skipped: u16, u24, u32.
    if (WITHOUT_PICTURE.has(id) || (number >= 16 && number % 8 === 0)) continue
    const hasLongHair = /(?:[ae]|is)$/.test(firstname)
    setPicture(tenant, `user ${id}`, drawnPicture({ shows: 'portrait', seed: number, hasLongHair }))
  }
}
