/*
 * Runs the real cockpit composables against a backend held in memory, under a fake clock. Before
 * each test the mocked HTTP functions are all led to `respond`, which records a request and
 * answers it with the matching handler in `backend.routes`. `openCockpit` then creates the
 * composables in an effect scope and waits for the first load. From there a test replaces routes,
 * moves the clock with `later`, and reads the requests and toasts back from `backend`.
 */
import { afterEach, beforeEach, vi } from 'vitest'
import { effectScope, ref, type EffectScope } from 'vue'
import type { LocationQuery } from 'vue-router'
import * as http from '@/renderer/shell/http'
import { readCockpitEntry } from '@/renderer/trading/shared/cockpit-entry'
import { commandsUnderWay } from '@/renderer/trading/shared/commands/under-way'
import { toast } from '@/renderer/ui/overlays/toast'
import { useCommands } from '../commands/use-commands'
import { useCockpit } from '../use-cockpit'

// For tests that mock the HTTP client, the session and the toasts.

type Fields = Record<string, unknown>
type Handler = (fields: Fields) => unknown

export const ok = (data?: unknown) => ({ code: 0, data })
/**
 * Even with 0 it flushes pending promises and runs the timers that are due now.
 */
export const later = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
export const after = (ms: number, body: unknown) => new Promise((resolve) => setTimeout(resolve, ms, body))
/**
 * `isAxiosError` is what the mocked `isHttpRequestError` below looks for.
 */
export const noResponse = () =>
  Promise.reject(Object.assign(new Error('网络异常'), { isAxiosError: true, outcome: 'unknown' }))

export const COPPER = {
  symbol: 'CU',
  exchange: 'SHFE',
  direction: 'LONG',
  quantity: 1,
  averageOpenPrice: 100,
  currentPrice: 101,
  contractMultiplier: 5,
  positionPnl: 50,
  targetVersion: 'v7',
}
/**
 * Without a direction, `positionSide` alone tells that it is a short. The profits of both
 * positions, 50 + 30, make the `positionProfit` of 80 in the default dashboard.
 */
export const NICKEL = { ...COPPER, symbol: 'NI', direction: undefined, positionSide: 'Sell', positionPnl: 30 }

/** `routes` are keyed by the end of a path; the longest match handles a request. */
export const backend = {
  routes: {} as Record<string, Handler>,
  units: [] as Fields[],
  requests: [] as { path: string; fields: Fields }[],
  toasts: [] as string[],
  sent: (end: string) => backend.requests.filter(({ path }) => path.endsWith(end)).map(({ fields }) => fields),
}

const defaultRoutes = (): Record<string, Handler> => ({
  '': () => ok(),
  '/overview': () => ok([{ id: 1, accountCode: 'A', connected: true, availableCash: 900 }]),
  '/assetUnits': () => ok(structuredClone(backend.units)),
  '/strategies/list': () => ok([11, 12].map((id) => ({ id, tradeMode: 'auto_approved' }))),
  '/dashboard': () => ok({ accountMetrics: { equity: 500, positionProfit: 80 } }),
  '/equityCurve': () => ok({ points: [{ equity: 490, nav: 1 }] }),
  '/positions': ({ keyword }) =>
    ok({ directionItems: keyword ? [COPPER] : [COPPER, NICKEL], comparisonHistoryLoaded: false }),
  '/quotes': () => ok(['cu', 'NI'].map((symbol) => ({ symbol, last: 101 }))),
})

/**
 * A request is recorded before it is answered, so one that fails or hangs counts too.
 */
async function respond(url: string, fields: unknown = {}): Promise<never> {
  const path = url.split('?')[0]
  backend.requests.push({ path, fields: fields as Fields })
  // A path ending in "/1/dashboard" matches that key, "/dashboard" and the empty one, and the
  // longest wins. The empty key ends any path, so a handler is found as long as it stays.
  const [end] = Object.keys(backend.routes)
    .filter((candidate) => path.endsWith(candidate))
    .sort((a, b) => b.length - a.length)
  return (await backend.routes[end](fields as Fields)) as never
}

let scope: EffectScope

beforeEach(() => {
  // A Monday morning, in trading hours.
  vi.useFakeTimers({ now: new Date('2026-01-05T10:00+08:00') })
  vi.stubGlobal('document', Object.assign(new EventTarget(), { hidden: false }))
  vi.stubGlobal('window', new EventTarget())
  // Units 1 and 2 belong to strategies 11 and 12 of the default list.
  const units = [1, 2].map((id) => ({ assetUnitId: id, realAccountId: 1, strategyUnitId: 10 + id }))
  // Assigned in place, as the tests hold this same object.
  Object.assign(backend, { routes: defaultRoutes(), units, requests: [], toasts: [] })
  for (const send of [http.httpGet, http.httpPost, http.httpPut, http.httpDelete]) {
    vi.mocked(send).mockImplementation(respond)
  }
  vi.mocked(http.httpClient).mockImplementation(({ url, params }) => respond(url!, params))
  // `Object` wraps null and primitives, on which `in` would throw.
  vi.mocked(http.isHttpRequestError).mockImplementation((error) => 'isAxiosError' in Object(error))
  for (const show of Object.values(toast)) vi.mocked(show).mockImplementation((text) => void backend.toasts.push(text))
  scope = effectScope()
})

afterEach(() => {
  // Stopped while the timers are still fake, so that cleanups clear the timers they set.
  scope.stop()
  commandsUnderWay.clear()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

export async function openCockpit(query: LocationQuery = {}) {
  const cockpit = scope.run(() => useCockpit(ref(readCockpitEntry(query))))!
  const commands = scope.run(() => useCommands(cockpit))!
  await cockpit.enter()
  await later()
  const leave = () => {
    scope.stop()
    // A stopped scope runs nothing more, and a test may open another cockpit.
    scope = effectScope()
  }
  return { ...cockpit, ...commands, unit: () => cockpit.units.selectedUnit.value!, leave }
}
