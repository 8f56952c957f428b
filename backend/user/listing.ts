import { holdsOption } from '../frame/rights'
import { ownRecords, type Tenant } from '../frame/tenant'
import { fieldsOf } from './profile'
import { slotOf } from './users'

const listingOf = ownRecords('listing', () => ({ isChosen: false }))

/**
 * Earlier versions wrote into each profile what the organisation had at the time, as if it were that person's choice. All
 * follow the organisation now, but for those whom an option of their profile lists.
 */
export function startListing(tenant: Tenant) {
  const listing = listingOf(tenant)
  if (listing.isChosen) return
  listing.isChosen = true
  const lists = fieldsOf(tenant).map(({ customFieldId, multiSelectAttributes: options = [] }) => ({
    slot: slotOf(customFieldId),
    ids: options.flatMap((option) =>
      option.executeFunctionEnableFlagCanBeFoundByAllUsers ? option.multiSelectAttributeId : [],
    ),
  }))
  for (const user of tenant.users.values())
    user.notSearchable = lists.some(({ slot, ids }) => holdsOption(user, slot, ids)) ? false : undefined
}
