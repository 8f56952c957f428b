import { is } from 'quasar'
import { BASE_CONFIG, BaseUrl } from '@/shell/config'
import { additions } from '@/shell/http/additions'
import { http } from '@/shell/http/http'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { createNamedListeners } from '@/shell/namedListeners'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ZvLocalSettings } from '@/shell/storage/ZvLocalSettings'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { TenantDataService, type CompanySignInSettings } from './TenantDataService'
import type { TenantProperties } from './TenantProperties'
import { tenant } from './tenantRecord'
import { applyTheme, generateRandomBackgroundColor } from './theme'
import * as themeColor from './themeColor'

const NAME = 'tenant-configuration-service'
const REFRESH_INTERVAL = 900_000

const isHeld = () => Object.keys(tenant.value).length > 0
const getTenantProperties = () => tenant.value

const listeners = createNamedListeners<TenantProperties>(
  'TenantConfigurationService',
  'updateTenantPropertiesListenerMap',
  () => (isHeld() ? tenant.value : undefined),
)

/**
 * Numbers of loads in the order of their start. Somebody's newest choice of an organisation wins over older ones; a
 * refresh only counts while nothing else has been chosen or applied since it was asked for.
 */
let requests = 0
let newestChoice = 0
let newestApplied = 0

/** Each later request carries this key, since the HTTP layer reads it when it sends. */
function setKey(tenantKey: string | undefined) {
  if (tenantKey) BASE_CONFIG.settings.serverTenantKey = tenantKey
}

function addressFormally(before: TenantProperties, record: TenantProperties) {
  const { activateFormallyLanguage, setLanguage } = ZvLanguageService
  const change = record.addressUserFormally ? activateFormallyLanguage : before.addressUserFormally && setLanguage
  if (!change) return
  change().catch((error) => zvRemoteLogger.error('TenantConfigurationService: Error loading the formal texts', error))
}

/** The one way by which a record comes into use. Fails on a record without colours; the one in use then stays. */
function apply(record: TenantProperties, request = ++requests) {
  if (!record || typeof record !== 'object') throw new Error('Not a tenant record')
  const before = tenant.value
  setKey(record.tenantKey)
  BASE_CONFIG.settings.serverTenantName = record.tenantName
  additions.areTaken = Boolean(record.takesAdditions)
  applyTheme(record)
  addressFormally(before, record)
  // Both carry their derived colours by now.
  const changed = !isHeld() || !is.deepEqual(before, record)
  tenant.value = record
  newestApplied = request
  if (!changed) return
  listeners.notify(record)
  void ZvLocalSettings.setLastUsedTenantProperties(record)
  void ZvLocalSettings.setLastUsedTenantKey(record.tenantKey)
}

/**
 * Chooses an organisation whose record is at hand, such as the one stored at the last run: one that is damaged is logged, and
 * the app keeps its look.
 */
function overwriteTenantProperties(record: TenantProperties) {
  newestChoice = ++requests
  try {
    apply(record, newestChoice)
  } catch (error) {
    zvRemoteLogger.error('TenantConfigurationService: Error applying the stored tenant properties', error)
  }
}

function accept(record: TenantProperties, request: number) {
  try {
    apply(record, request)
  } catch (error) {
    const message = 'TenantConfigurationService: Error handling tenant properties'
    zvRemoteLogger.error(message, error)
    throw new Error(message, { cause: error })
  }
  ZvUpdateService.onInterval(NAME, refreshTenantProperties, REFRESH_INTERVAL)
  return record
}

/** Applies what the server answers. Resolves with nothing when a newer choice has overtaken the answer or failure. */
async function load(answer: Promise<TenantProperties>, request: number, isWanted: () => boolean) {
  try {
    const record = await answer
    return isWanted() ? accept(record, request) : undefined
  } catch (error) {
    if (isWanted()) throw error
    return undefined
  }
}

function choose(answer: Promise<TenantProperties>) {
  const request = ++requests
  newestChoice = request
  return load(answer, request, () => request === newestChoice)
}

const getTenantPropertiesFromServerViaTenantName = (tenantName: string) =>
  choose(TenantDataService.getTenantPropertiesFromServerViaTenantName(tenantName))

/** `alsoSetKey`: the request itself already carries the new key, which stays only if it is an organisation's. */
async function getTenantPropertiesFromServerViaTenantKey(tenantKey: string, alsoSetKey = false) {
  const { settings } = BASE_CONFIG
  const before = settings.serverTenantKey
  if (alsoSetKey) setKey(tenantKey)
  try {
    return await choose(askByKey(tenantKey))
  } catch (error) {
    if (alsoSetKey && settings.serverTenantKey === tenantKey) settings.serverTenantKey = before
    throw error
  }
}

async function askByKey(tenantKey: string) {
  try {
    return await TenantDataService.getTenantPropertiesFromServerViaTenantKey(tenantKey)
  } catch (error) {
    if (![404, 521].includes(ServerErrorService.getStatusCode(error) ?? 0)) {
      const message = `TenantConfigurationService: Error loading tenant properties for tenant key ${tenantKey}`
      zvRemoteLogger.error(message, error)
    }
    throw error
  }
}

function refreshTenantProperties() {
  const request = ++requests
  const tenantKey = tenant.value.tenantKey ?? ''
  const isWanted = () =>
    request > newestChoice && request > newestApplied && tenantKey === (tenant.value.tenantKey ?? '')
  return load(askByKey(tenantKey), request, isWanted)
}

async function saveTenantProperties(record: TenantProperties) {
  const saved = await TenantDataService.saveTenantProperties(record)
  apply(saved)
  return saved
}

async function saveTenantOauth2Properties(settings: CompanySignInSettings) {
  const answer = await TenantDataService.saveTenantOauth2Properties(settings)
  refreshTenantProperties().catch(() => undefined) // has been logged, and comes again by itself
  return answer
}

/** Back to the built-in icon. */
async function resetAppIconImage() {
  await http.delete(`${BaseUrl.image}app/icon`)
  return refreshTenantProperties()
}

function start() {
  // A switch of the language ends the formal address.
  ZvUpdateService.onChangedLanguage(NAME, () => addressFormally({}, tenant.value), true)
}

export const TenantConfigurationService = {
  start,
  getTenantPropertiesFromServerViaTenantName,
  getTenantPropertiesFromServerViaTenantKey,
  refreshTenantProperties,
  overwriteTenantProperties,
  getTenantProperties,
  /** Calls back with the record in use and after each change: (name, callback, allowReplace, noImmediateCall). */
  getAndNotifyTenantProperties: listeners.add,
  saveTenantProperties,
  saveTenantOauth2Properties,
  resetAppIconImage,

  /** Paints a record without taking it into use: for previews, and after the user has changed the appearance. */
  updateTheme: applyTheme,
  updateColorTenantProperties: applyTheme,
  generateRandomBackgroundColor,
  ...themeColor,
}
