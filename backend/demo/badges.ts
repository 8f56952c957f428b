/*
 * Accepts a tenant and leaves it unchanged, as the body is empty.
 */
import type { Tenant } from '../tenant'

export function addBadges(_tenant: Tenant) {}
