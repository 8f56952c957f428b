/*
 * Drives HelpCenterService with a mocked script loader and a mocked widget, and reads from the
 * widget's last command whether it is visible. The service is shared by the cases, so each ends by
 * deactivating it and removing the widget from the page.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { BASE_CONFIG, Config } from '@/shell/config'
import { LazyJsInitializer } from '@/shell/update/LazyJsInitializer'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { HelpCenterService } from './HelpCenterService'

const page = globalThis as { zE?: unknown; zESettings?: unknown }
const widget = vi.fn<(...command: unknown[]) => void>()
const load = vi.spyOn(LazyJsInitializer, 'loadScript')

beforeEach(() => {
  BASE_CONFIG.settings.helpDeskScriptUrl = 'https://help.example/widget.js?key=1'
  Config.OS.isMobile = false
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue({ primaryColor: '#123456' })
  // Stands for the script, which puts its function on the page once loaded.
  load.mockImplementation(async () => void (page.zE = widget))
})
afterEach(() => {
  delete page.zE
  HelpCenterService.deactivateHelpCenter()
  vi.clearAllMocks()
})

/**
 * False also before the first command, so a case that expects it hidden on arrival must first wait
 * for a call.
 */
const isVisible = () => widget.mock.lastCall?.[1] === 'show'

test('phones never load it', () => {
  Config.OS.isMobile = true
  HelpCenterService.initHelpCenter()
  HelpCenterService.activateHelpCenter()
  expect(load).not.toHaveBeenCalled()
})

test('hides under dialogs until the last has closed, and stays hidden outside of the admin console', async () => {
  HelpCenterService.updateSettings({ primaryColor: '#000000' }) // not there yet
  HelpCenterService.initHelpCenter()
  await vi.waitFor(() => expect(isVisible()).toBe(true))
  expect(page.zESettings).toMatchObject({ webWidget: { color: { theme: '#123456' } } })

  HelpCenterService.hideHelpCenter('modal-1')
  HelpCenterService.hideHelpCenter('modal-2')
  // modal-1 still hides it: each id has to be shown again, in whatever order.
  HelpCenterService.showHelpCenter('modal-2')
  expect(isVisible()).toBe(false)
  HelpCenterService.showHelpCenter('modal-1')
  expect(isVisible()).toBe(true)

  HelpCenterService.deactivateHelpCenter()
  HelpCenterService.hideHelpCenter('modal-3')
  // The last dialog has closed, but after the deactivation that no longer brings it back.
  HelpCenterService.showHelpCenter('modal-3')
  expect(isVisible()).toBe(false)
})

test('is hidden when it arrives after the user has left the admin console', async () => {
  HelpCenterService.initHelpCenter()
  // Runs in the same turn as the init, before anything that awaits the script can go on.
  HelpCenterService.deactivateHelpCenter()
  await vi.waitFor(() => expect(widget).toHaveBeenCalled())
  expect(isVisible()).toBe(false)
})
