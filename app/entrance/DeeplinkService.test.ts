/*
 * Checks which address inside the app a link from the device yields. Known paths are swapped
 * through linkPaths and keep their query, other links to the web host yield what follows the hash,
 * and links in the app's own scheme lose that scheme.
 */
import { expect, it } from 'vitest'
import { BASE_CONFIG } from '@/shell/config'
import { addressInApp } from './DeeplinkService'

const { customUrlScheme, webappHostname } = BASE_CONFIG.settings

// Undefined stands for a link that opens no screen, such as a bare host or a returning sign-in.
it.each([
  [`https://${webappHostname}/register?code=ABC123`, '/external/register?code=ABC123'],
  [`https://${webappHostname}/c?c=ABC123`, '/c?c=ABC123'],
  [`https://${webappHostname}/target?groupId=g1&amp;eventId=e1`, '/external/target?groupId=g1&eventId=e1'],
  [`https://${webappHostname}/#/group/messages?groupId=g1`, '/group/messages?groupId=g1'],
  [`https://${webappHostname}/`, undefined],
  [`${customUrlScheme}://group/messages?groupId=g1`, '/group/messages?groupId=g1'],
  [`${customUrlScheme}://authorize?token=x`, undefined],
  [`${customUrlScheme}://`, undefined],
  ['no link', undefined],
])('%s leads to %s', (link, address) => expect(addressInApp(link)).toBe(address))
