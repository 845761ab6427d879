import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { isRecord } from '@/renderer/utils/values'
import { asRecord } from '../records/readers'

/** @public */
export type FactorAnalysisParameters = PlainObject & {
  period_start?: string
  period_end?: string
  adjustment_cycle?: number
  group_number?: number
  /** 1 is normal, -1 inverted. */
  factor_direction?: number
  stock_pool?: string | null
  market_type?: string | null
  symbols?: string[]
}

type BacktestParameters = PlainObject & {
  period_start?: string
  period_end?: string
  /** "1d" for daily bars, "1M" for minute bars (not monthly). */
  frequency?: string
  init_balance?: number | string
  /** A multiplier for futures. */
  commission_rate?: number | string
  slippage?: number | string
  margin_rate?: number | null
  standard_symbol?: string | null
}

/** @public */
export type StrategyParameters = PlainObject & { backtest?: BacktestParameters }

export const hasOwnKey = (object: object, key: string): boolean => Object.hasOwn(object, key)

export const isBlankValue = (value: unknown): boolean =>
  value === null || value === undefined || (typeof value === 'string' && value.trim() === '')

const DECIMAL_INPUT = /^[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?$/i

/** Reads a form field. Stricter than `toFiniteNumber`: "0x10" is not a number here. */
export function parseNumericInput(value: unknown): number | undefined {
  const number = typeof value === 'string' && DECIMAL_INPUT.test(value.trim()) ? Number(value) : value
  return Number.isFinite(number) ? (number as number) : undefined
}

export const integerOrNone = (value: unknown): number | undefined =>
  Number.isInteger(value) ? (value as number) : undefined

/** The draft overlays the saved parameters; `backtest` is merged one level deeper. */
export function mergeParametersDraft(saved: unknown, draft: unknown): PlainObject {
  const base = asRecord(saved)
  const changes = asRecord(draft)
  const merged = { ...base, ...changes }
  if (isRecord(merged.backtest)) merged.backtest = { ...asRecord(base.backtest), ...merged.backtest }
  return merged
}
