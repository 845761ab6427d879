/*
 * Runs the language state against a local HTTP server that plays both the research service and the
 * account site. The tests set its answers through shared variables, open a fresh set of modules,
 * and then compare the language, the errors and the requests that the server recorded. The
 * capabilities are not reset between tests, so a test that loads them must set them first. The
 * last two tests need no server.
 */
import type { ServerResponse } from 'node:http'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { settingsFrom } from '@/common/settings'
import { sendJson, startServer, stubPage, type SeenRequest } from '../testing/helpers'

/**
 * 'fr' is not a supported language: it must be dropped from the loaded list, and a list that holds
 * nothing else is rejected.
 */
const DOMESTIC = {
  edition: 'corvane',
  markets: ['stock'],
  locales: ['fr', 'zh-CN', 'en'],
  default_market: 'stock',
  default_locale: 'zh-CN',
  currency: 'CNY',
}
const OVERSEAS = { ...DOMESTIC, edition: 'zwk', markets: ['hk', 7], locales: ['zh-TW', 'en'], default_locale: 'zh-TW' }

let capabilities: unknown
let respondToLocale: (locale: string, response: ServerResponse) => void
let siteCode: string
let server: Awaited<ReturnType<typeof startServer>>

beforeAll(async () => {
  server = await startServer(({ url, body }: SeenRequest, response) => {
    if (url.endsWith('/capabilities')) sendJson(response, 200, capabilities)
    else if (url.endsWith('/user/config/locale'))
      respondToLocale((JSON.parse(body) as { locale: string }).locale, response)
    else sendJson(response, 200, { code: siteCode })
  })
})
afterAll(() => server.close())
// By default both servers accept a change. The research service has to echo the language, because
// pushToServer treats any other reply as a failure.
beforeEach(() => {
  respondToLocale = (locale, response) => sendJson(response, 200, { locale })
  siteCode = '0'
  server.requests.length = 0
})
afterEach(() => vi.unstubAllGlobals())

/** Loads fresh modules for one build edition. */
async function open(edition: string, stored: Record<string, string> = {}) {
  const page = stubPage({ token: 'secret', ...stored })
  const settings = settingsFrom({ YUNE_EDITION: edition, ZWK_ACCOUNT_API_BASE: '/api/account/' })
  vi.stubGlobal('corvaneSettings', { settings })
  // The bound account and the capabilities promise live in module variables, so each call needs
  // new copies of the modules. The stubs are set before the imports so that code that runs on
  // import already sees them.
  vi.resetModules()
  const { embedModeState } = await import('@/renderer/shell/embed-mode')
  embedModeState.apiOrigin = server.origin
  const { useI18n } = await import('../i18n')
  const { useCapabilities } = await import('../capabilities')
  const state = await import('./locale-state')
  const { apiMessage } = await import('../messages/lookups')
  return { page, ...state, ...state.useLocaleAccount(), ...useI18n(), capabilities: useCapabilities(), apiMessage }
}

/**
 * Leaves out the GET request that loads the capabilities, so an empty list means that no language
 * was sent.
 */
const pushes = () => server.requests.filter(({ method }) => method !== 'GET').map(({ url, body }) => `${url} ${body}`)
const LOCALE_PATH = '/zwkApi/yune/api/user/config/locale'

test("the domestic edition uses the account's saved language if the service offers it", async () => {
  capabilities = DOMESTIC
  const { locale, t, ...app } = await open(' Corvane ')
  expect(t('保存')).toBe('保存')
  expect(t('保存', '儲存', 'Save')).toBe('保存')
  expect(app.capabilities.currency).toBe('CNY')
  app.activateAccount('u1')
  app.hydrateLocale('u1', 'en')
  // Only the bound account may change the language, so this call for u2 is ignored and 'en' stays.
  app.hydrateLocale('u2', 'zh-TW')
  expect({ locale: locale.value, t: t('保存', '儲存', 'Save') }).toEqual({ locale: 'en', t: 'Save' })
  // Both calls share one promise and thus one request. The service's default is zh-CN, but the
  // hydrated 'en' is on offer and is kept.
  await Promise.all([app.loadCapabilities(), app.loadCapabilities()])
  expect(server.requests).toHaveLength(1)
  expect({ locale: locale.value, locales: app.capabilities.locales }).toEqual({
    locale: 'en',
    locales: ['zh-CN', 'en'],
  })
  expect(app.apiMessage('timeout')).toBe('The request timed out. Please try again later.')

  expect(await app.persistLocale('u1', 'zh-CN')).toBe('zh-CN')
  await expect(app.persistLocale('u2', 'en')).rejects.toThrow('Account changed')
  await expect(app.persistLocale('u1', 'zh-TW')).rejects.toThrow('not available for this edition')
  app.hydrateLocale('u1', 'en')
  // Another account's id changes nothing. Without an id, the bound account is released and the
  // language returns to the default.
  app.clearAccount('u2')
  expect(locale.value).toBe('en')
  app.clearAccount()
  expect(locale.value).toBe('zh-CN')
})

test.each([
  [OVERSEAS, '客户端投资研究仅支持国内版，请连接国内 Yune 服务。'],
  [{ ...DOMESTIC, locales: ['fr'] }, 'Invalid product capabilities response'],
])('a service of the wrong edition is rejected and can be retried', async (answer, message) => {
  capabilities = answer
  const app = await open('corvane')
  await expect(app.loadCapabilities()).rejects.toThrow(message)
  expect(app.capabilities).toMatchObject({ edition: 'corvane', loading: false, error: message })
  // A failed load clears the stored promise, so the next call sends a new request instead of
  // returning the old rejection.
  capabilities = DOMESTIC
  await app.loadCapabilities()
  expect(app.capabilities.error).toBeNull()
})

test("the overseas edition uses the account site's language and syncs changes to both servers", async () => {
  capabilities = OVERSEAS
  const { locale, page, ...app } = await open('ZWK', { language: 'zh-hk' })
  expect(locale.value).toBe('zh-TW')
  app.activateAccount('u1')
  app.hydrateLocale('u1', 'zh-TW')
  // The hydrated language already equals the stored choice, 'zh-hk' read as zh-TW, so this sync
  // ends without a push.
  await app.syncServerLocale('u1')

  expect(await app.persistLocale('u1', 'en')).toBe('en')
  expect(page.storage.get('language')).toBe('en')
  expect(page.document.cookie.split(';')[0]).toBe('zwk_lang=en')
  // The two pushes run at the same time and may arrive in either order, so they are sorted before
  // the comparison.
  expect(pushes().slice(-2).sort()).toEqual([
    '/api/account/user/language/update {"language":2}',
    `${LOCALE_PATH} {"locale":"en"}`,
  ])
  expect(app.localeSyncFailed.value).toBe(false)

  // Only the account site fails now, with a code inside a 200 response. The new language is shown
  // before the pushes start, so it stays in effect and the error text is already in it.
  siteCode = '500'
  await expect(app.persistLocale('u1', 'zh-TW')).rejects.toThrow('帳戶語言同步失敗，請重試；訊息已保留。')
  expect({ locale: locale.value, localeSyncFailed: app.localeSyncFailed.value }).toEqual({
    locale: 'zh-TW',
    localeSyncFailed: true,
  })
  // Unbinding creates new sync slots, whose failure flags start as false.
  app.clearAccount('u1')
  expect(app.localeSyncFailed.value).toBe(false)
})

test('without a language on this device the account keeps its own, until the user picks one', async () => {
  capabilities = OVERSEAS
  const { locale, ...app } = await open('zwk')
  expect(locale.value).toBe('en')
  app.activateAccount('u1')
  // This language comes from the account and not from a choice on this device, so it is shown but
  // not sent back.
  app.hydrateLocale('u1', 'zh-TW')
  expect({ syncServerLocale: await app.syncServerLocale('u1'), locale: locale.value, pushes: pushes() }).toEqual({
    syncServerLocale: 'zh-TW',
    locale: 'zh-TW',
    pushes: [],
  })
  await app.persistLocale('u1', 'en')
  expect(pushes()).toContain(`${LOCALE_PATH} {"locale":"en"}`)
})

test("the next start begins in the account's language, and still sends none", async () => {
  capabilities = OVERSEAS
  const { page, ...first } = await open('zwk')
  first.activateAccount('u1')
  first.hydrateLocale('u1', 'zh-TW')
  // Passes on the first page's storage, as a restart would. It holds zh-TW under the account key
  // only, which does not count as a choice, so the 'en' hydrated below can replace it without a
  // push.
  const { locale, ...next } = await open('zwk', Object.fromEntries(page.storage))
  expect(locale.value).toBe('zh-TW')
  next.activateAccount('u1')
  next.hydrateLocale('u1', 'en')
  expect({ synced: await next.syncServerLocale('u1'), pushes: pushes() }).toEqual({ synced: 'en', pushes: [] })
})

test('a language picked in another window during a push is pushed after it', async () => {
  capabilities = OVERSEAS
  const { page, ...app } = await open('zwk', { language: 'en' })
  const remove = app.installLocaleListeners()
  respondToLocale = (locale, response) => {
    if (locale === 'en') {
      // The choice changes while the push of 'en' still waits for its answer. After that answer
      // the sync loop reads the language again, finds zh-TW where 'en' was confirmed, and pushes
      // once more.
      page.storage.set('language', 'hk')
      page.page.dispatchEvent(Object.assign(new Event('storage'), { key: 'language', storageArea: null }))
    }
    sendJson(response, 200, { locale })
  }
  app.activateAccount('u1')
  expect(await app.syncServerLocale('u1')).toBe('zh-TW')
  expect(pushes()).toEqual([`${LOCALE_PATH} {"locale":"en"}`, `${LOCALE_PATH} {"locale":"zh-TW"}`])
  expect(app.locale.value).toBe('zh-TW')
  remove()

  // The service now confirms 'en' although the stored 'hk' makes the client push zh-TW; a reply in
  // another language counts as a failed sync.
  respondToLocale = (_locale, response) => sendJson(response, 200, { locale: 'en' })
  app.activateAccount('u2')
  await expect(app.syncServerLocale('u2')).rejects.toThrow('帳戶語言同步失敗')
})

test('a start-up check times out', async () => {
  const { withAuthTimeout } = await import('../requests/deadline')
  vi.useFakeTimers()
  let signal: AbortSignal | undefined
  // The expectation is attached before the clock moves, so the rejection is handled as soon as it
  // occurs. The inner promise never settles, which leaves the timer as the only way out.
  const check = expect(
    withAuthTimeout((child) => {
      signal = child
      return new Promise(() => {})
    }),
  ).rejects.toThrow('登入檢查逾時，請重試。')
  await vi.advanceTimersByTimeAsync(10_000)
  await check
  expect({ aborted: signal?.aborted, timerCount: vi.getTimerCount() }).toEqual({ aborted: true, timerCount: 0 })
  vi.useRealTimers()
})

test('the account site is a path on our own origin', async () => {
  const { validateAccountApiBase } = await import('./account-language')
  expect(validateAccountApiBase(' /api/account// ')).toBe('/api/account')
  // '/' is empty once its trailing slash is removed, a double slash leaves an empty first segment,
  // and 'api' lacks the leading slash.
  for (const base of ['', '/', '//evil.example', '/api/../x', 'api', '/a b']) {
    expect(() => validateAccountApiBase(base)).toThrow('YUNE_ACCOUNT_API_BASE must be')
  }
})
