import type { LocationQuery } from 'vue-router'

type EntryDirection = 'LONG' | 'SHORT'
const SOURCES = ['netting-summary', 'account-performance'] as const

/** Where the cockpit opens: at a capital unit, and perhaps at one contract of its position comparison. */
export interface CockpitEntry {
  assetUnitId?: number
  /** Opens the position comparison. */
  activity?: 'comparison'
  symbol: string
  source?: (typeof SOURCES)[number]
  nettingHistoryId?: number
  /** Only with the source "netting-summary". */
  signalIds: number[]
  directions: EntryDirection[]
}

function positiveInteger(value: unknown): number | undefined {
  const number = Number(value)
  return Number.isSafeInteger(number) && number > 0 ? number : undefined
}

function cockpitRoute(values: Record<string, string | number | undefined>) {
  const given = Object.entries(values).filter(([, value]) => value !== undefined && value !== '')
  return { name: 'live-trading', query: Object.fromEntries(given.map(([key, value]) => [key, String(value)])) }
}

/** Targets for `router.push`. A key without a value is left out of the query. */
export const cockpitLinks = {
  /** An account's running units; the unit is absent when none runs. */
  runningUnits: (realAccountId: number, assetUnitId?: number) =>
    cockpitRoute({ realAccountId, assetUnitId: positiveInteger(assetUnitId) }),

  /** A unit's position comparison, at the contract of a netting batch. */
  nettingBatch: (assetUnitId: number, symbol?: string | null, nettingHistoryId?: number | string | null) =>
    cockpitRoute({
      assetUnitId,
      activity: 'comparison',
      symbol: symbol ?? undefined,
      source: 'netting-summary',
      nettingHistoryId: positiveInteger(nettingHistoryId),
    }),

  performanceRow: (assetUnitId: number) => cockpitRoute({ assetUnitId, source: 'account-performance' }),
}

/** Reads the cockpit's route query. Invalid values and all other keys, `realAccountId` included, are ignored. */
export function readCockpitEntry(query: LocationQuery): CockpitEntry {
  const text = (key: string) => ([query[key]].flat()[0] ?? '').trim()
  const distinct = <Item>(key: string, read: (part: string) => Item | undefined) =>
    [...new Set(text(key).split(',').map(read))].filter((item) => item !== undefined)
  const source = SOURCES.find((name) => name === text('source'))

  return {
    assetUnitId: positiveInteger(text('assetUnitId')),
    activity: text('activity') === 'comparison' ? 'comparison' : undefined,
    symbol: text('symbol'),
    source,
    nettingHistoryId: positiveInteger(text('nettingHistoryId')),
    signalIds: source === 'netting-summary' ? distinct('signalIds', positiveInteger) : [],
    directions: distinct('directions', (part) =>
      (['LONG', 'SHORT'] as const).find((direction) => direction === part.trim().toUpperCase()),
    ),
  }
}
