/*
 * Checks what SendEmailService hands to sendEmailTo, in the HTML and in the plain form of the
 * mail. The spy `send` replaces the real call, and the tests read the arguments of its first call.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { BASE_CONFIG } from '@/shell/config'
import { UserService } from '@/shell/session/UserService'
import { ZvOpenUrlService } from '@/ui/open-url/ZvOpenUrlService'
import { tenant } from '@/tenant/tenantRecord'
import { UserCacheService } from '@/user/data/UserCacheService'
import { SendEmailService } from './SendEmailService'

const { appName } = BASE_CONFIG.settings
const send = vi.spyOn(ZvOpenUrlService, 'sendEmailTo').mockResolvedValue(undefined)
beforeEach(() => {
  // Forgets the calls but keeps the resolved value, so calls[0] belongs to the test that is
  // running.
  send.mockClear()
  tenant.value = { supportEmail: 'help@demo.example', tenantName: 'Müller & Sohn' }
})

test('the body is plain text in both forms of the mail', async () => {
  await SendEmailService.sendEmail('R&D', 'First\n<b>second</b>')
  const [recipient, subject, html, files, plain] = send.mock.calls[0]!
  expect([recipient, subject, files]).toEqual(['help@demo.example', `R&D - ${appName}`, []])
  // Four breaks, because the body and three empty lines are joined before the heading: each of
  // these four pieces is followed by one line break.
  expect(html).toMatch(/^First<br>&lt;b&gt;second&lt;\/b&gt;(<br>){4}<b>-- USER INFO --<\/b><br>/)
  expect(html).toContain(`<br>App name: ${appName}<br>`)
  // No sender was passed, so each of its fields falls back to a dash.
  expect(html).toContain('Tenant name: Müller &amp; Sohn<br>User: -<br>Email: -<br>')
  expect(html).toContain('<b>-- DEVICE INFO --</b>')
  expect(plain).toMatch(/^First\n<b>second<\/b>\n{4}-- USER INFO --\n/)
  expect(plain).toContain(`\nApp name: ${appName}\n`)
  expect(plain).toContain('-- BROWSER INFO --')
})

test('feedback names the user, but only addresses that are confirmed', async () => {
  vi.spyOn(UserService, 'signedIn').mockReturnValue(true)
  vi.spyOn(UserCacheService, 'getCurrentUser').mockResolvedValue({
    user: { id: 'u4', email: 'tom@demo.example', mobilePhoneNumber: '+491713920002' },
    smallProfile: { userDisplayName: 'Keller, Tom', userEmailAddressIsKnown: false, userPhoneNumberIsKnown: true },
  } as never)
  await SendEmailService.sendFeedback()
  // The record does have an email address, but it isn't confirmed and must come out as a dash.
  // Index 4 is the plain form.
  expect(send.mock.calls[0]![4]).toContain('User: Keller, Tom\nEmail: -\nPhone: +491713920002\nUser id: u4\n')
})
