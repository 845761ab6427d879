import { computed, shallowRef } from 'vue'
import { syncAccountLanguage } from './account-language'
import { capabilitiesState, validateCapabilities, type ProductCapabilities } from '../capabilities'
import { isDomesticBuild } from '../edition'
import { sessionsApi } from '../endpoints/sessions-api'
import { showLocale } from '../i18n'
import { LocaleSyncError, LocaleSyncSlot } from './locale-sync'
import { currentLocale, isResearchLocale, type ResearchLocale } from '../messages/locale'
import { withAuthTimeout } from '../requests/deadline'
import { readSiteLanguage, rememberAccountLanguage, storeSiteLanguage } from './site-language'

/** The account that the language is bound to. Unbinding aborts its pending requests. */
interface AccountBinding {
  id: string | null
  ending: AbortController
  /** The research service and, overseas, the account site. */
  server: LocaleSyncSlot
  site: LocaleSyncSlot
}

/** The overseas edition follows the account site's language; the domestic one saves it with the research account. */
const followsSite = () => capabilitiesState.edition === 'zwk'

/** Without a choice on this device, the language saved with the account applies. */
function followSiteLanguage(): void {
  const language = readSiteLanguage() ?? account.value.server.saved
  if (language && language !== currentLocale()) showLocale(language)
}

function bindTo(id: string | null): AccountBinding {
  const ending = new AbortController()
  return {
    id,
    ending,
    server: new LocaleSyncSlot(pushToServer, ending.signal, followSiteLanguage),
    site: new LocaleSyncSlot(syncAccountLanguage, ending.signal, followSiteLanguage),
  }
}

async function pushToServer(locale: ResearchLocale, signal: AbortSignal): Promise<void> {
  const result = await withAuthTimeout((child) => sessionsApi.updateUserLocale(locale, child), signal)
  if (result.locale !== locale) throw new LocaleSyncError()
}

const account = shallowRef(bindTo(null))
/** Domestic edition: the account's saved language was applied, so the service's default no longer overrides it. */
let hydrated = false

function rebind(id: string | null): void {
  account.value.ending.abort()
  account.value = bindTo(id)
  hydrated = false
  showLocale(followsSite() ? (readSiteLanguage() ?? currentLocale()) : capabilitiesState.default_locale)
}

/** Fire and forget: a failure is reported through `localeSyncFailed`. */
function syncInBackground(): void {
  const { id } = account.value
  if (followsSite() && id !== null) void syncServerLocale(id).catch(() => {})
}

let capabilitiesLoad: Promise<ProductCapabilities> | null = null

/** Loads the service's capabilities once; after a failure the next call retries. */
export function loadCapabilities(): Promise<ProductCapabilities> {
  capabilitiesLoad ??= readCapabilities()
  return capabilitiesLoad
}

async function readCapabilities(): Promise<ProductCapabilities> {
  Object.assign(capabilitiesState, { loading: true, error: null })
  try {
    const result = validateCapabilities(await sessionsApi.capabilities())
    if (isDomesticBuild && result.edition !== 'corvane') {
      throw new Error('客户端投资研究仅支持国内版，请连接国内 Yune 服务。')
    }
    Object.assign(capabilitiesState, result, { loading: false })
    if (followsSite()) followSiteLanguage()
    else if (!hydrated || !result.locales.includes(currentLocale())) showLocale(result.default_locale)
    syncInBackground()
    return result
  } catch (error) {
    capabilitiesLoad = null
    const message = error instanceof Error ? error.message : 'Unable to load product capabilities'
    Object.assign(capabilitiesState, { loading: false, error: message })
    throw error
  }
}

function activateAccount(id: string): void {
  if (id === account.value.id) return
  rebind(id)
  syncInBackground()
}

function clearAccount(id?: string): void {
  if (id === undefined || id === account.value.id) rebind(null)
}

/** Applies the language saved with the account. */
function hydrateLocale(id: string, saved: unknown): void {
  const { id: current, server } = account.value
  if (id !== current) return
  const locale = isResearchLocale(saved) ? saved : null
  if (followsSite()) {
    if (!server.isRunning) server.saved = locale
    if (locale) rememberAccountLanguage(locale)
    resyncSiteLocale()
    return
  }
  const isOffered = locale !== null && (capabilitiesState.loading || capabilitiesState.locales.includes(locale))
  showLocale(isOffered ? locale : capabilitiesState.default_locale)
  hydrated = true
}

/** Saves the chosen language and returns the one that is now in effect. */
async function persistLocale(id: string, locale: ResearchLocale): Promise<ResearchLocale> {
  const bound = account.value
  if (id !== bound.id) throw new Error('Account changed before language could be saved')
  if (!capabilitiesState.locales.includes(locale)) throw new Error('Language is not available for this edition')
  return followsSite() ? persistOnSite(bound, id, locale) : persistOnServer(bound, locale)
}

async function persistOnServer(bound: AccountBinding, locale: ResearchLocale): Promise<ResearchLocale> {
  const result = await sessionsApi.updateUserLocale(locale)
  if (bound !== account.value) throw new Error('Account changed before language could be applied')
  const applied = capabilitiesState.locales.find((offered) => offered === result?.locale) ?? locale
  showLocale(applied)
  hydrated = true
  return applied
}

async function persistOnSite(bound: AccountBinding, id: string, locale: ResearchLocale): Promise<ResearchLocale> {
  storeSiteLanguage(locale)
  showLocale(locale)
  bound.site.saved = null
  const outcomes = await Promise.allSettled([syncServerLocale(id), bound.site.sync()])
  if (bound !== account.value || outcomes.some(({ status }) => status === 'rejected')) throw new LocaleSyncError()
  return currentLocale()
}

/** Overseas: makes sure that the research service responds in the user's language. */
export async function syncServerLocale(id: string): Promise<ResearchLocale> {
  if (!followsSite()) return currentLocale()
  const bound = account.value
  await loadCapabilities()
  if (bound !== account.value || id !== bound.id) throw new LocaleSyncError()
  // Without a choice there is nothing to send: it would overwrite the language saved with the account.
  return followsSite() && readSiteLanguage() ? bound.server.sync() : currentLocale()
}

function resyncSiteLocale(): void {
  if (!followsSite()) return
  followSiteLanguage()
  syncInBackground()
}

const localeSyncFailed = computed(() => account.value.server.failed.value || account.value.site.failed.value)

export const useLocaleAccount = () => ({
  activateAccount,
  clearAccount,
  hydrateLocale,
  persistLocale,
  localeSyncFailed,
})

/** Follows the language that the user picks on the account site, in whichever window. */
export function installLocaleListeners(): () => void {
  // A failure is stored in the capabilities state and reported by the start-up.
  loadCapabilities().catch(() => {})
  const onStorage = (event: StorageEvent) => {
    if ((event.key === 'language' || event.key === null) && isLocalStorage(event.storageArea)) resyncSiteLocale()
  }
  const onVisible = () => {
    if (document.visibilityState === 'visible') resyncSiteLocale()
  }
  window.addEventListener('storage', onStorage)
  window.addEventListener('focus', resyncSiteLocale)
  window.addEventListener('pageshow', resyncSiteLocale)
  document.addEventListener('visibilitychange', onVisible)
  return () => {
    window.removeEventListener('storage', onStorage)
    window.removeEventListener('focus', resyncSiteLocale)
    window.removeEventListener('pageshow', resyncSiteLocale)
    document.removeEventListener('visibilitychange', onVisible)
  }
}

function isLocalStorage(area: Storage | null): boolean {
  try {
    return area === null || area === window.localStorage
  } catch {
    // Unreadable storage means no saved language.
    return false
  }
}
