/*
 * Builds token usage records and adds them up, keeping null for a count that is not known. Reports
 * divide the input into uncached, cache-read and cache-write parts; usageOf folds these into the
 * record's input totals, and addUsage then sums records column by column. An unknown count spoils
 * its own column and any total derived from it, but not the request count. The parsers check
 * untyped summaries before they get this far.
 */
import type {
  ConversationRun,
  FinalSummary,
  SummaryUsage,
  TokenUsage,
} from '@/renderer/research/foundation/records/conversation-run'
import { isSafeCount, isRecord } from '@/renderer/utils/values'

/**
 * Frozen because it is shared as a starting value; addUsage spreads it into a fresh object before
 * writing.
 */
export const emptyTokenUsage: TokenUsage = Object.freeze({
  input_tokens: null,
  uncached_input_tokens: null,
  cache_read_tokens: null,
  cache_write_tokens: null,
  output_tokens: null,
  total_tokens: null,
  request_count: 0,
})

const COUNTS = [
  'input_tokens',
  'uncached_input_tokens',
  'cache_read_tokens',
  'cache_write_tokens',
  'output_tokens',
  'total_tokens',
] as const

type Count = number | null

/** Unknown if any part is unknown: a missing count is never treated as 0. */
export function sumKnown(parts: readonly unknown[]): Count {
  // An empty list gives 0, not null, since nothing in it is unknown.
  let sum = 0
  for (const part of parts) {
    if (typeof part !== 'number') return null
    sum += part
  }
  return sum
}

/** Runtime and model report their tokens in these parts. */
function usageOf(parts: Record<keyof SummaryUsage, Count>, total: Count, requests: number): TokenUsage {
  // With input 10, cacheRead 30 and cacheWrite 5, input_tokens is 45 and uncached_input_tokens is
  // 15: writing to the cache counts as uncached, reading from it does not.
  const { input, output, cacheRead, cacheWrite } = parts
  return {
    input_tokens: sumKnown([input, cacheRead, cacheWrite]),
    uncached_input_tokens: sumKnown([input, cacheWrite]),
    cache_read_tokens: cacheRead,
    cache_write_tokens: cacheWrite,
    output_tokens: output,
    total_tokens: total,
    request_count: requests,
  }
}

export const nativeUsage = (delta: SummaryUsage & { total: number }, requests: number): TokenUsage =>
  usageOf(delta, delta.total, requests)

export function addUsage(...usages: readonly TokenUsage[]): TokenUsage {
  const result = { ...emptyTokenUsage }
  // Each column stands alone: a null cache count in one record leaves the output sum intact.
  for (const count of COUNTS) result[count] = sumKnown(usages.map((usage) => usage[count]))
  result.request_count = usages.reduce((sum, usage) => sum + usage.request_count, 0)
  return result
}

/** Adds the token usage of one model response. */
export function accumulateReportedUsage(modelUsage: object, previous: TokenUsage): TokenUsage {
  const sent = modelUsage as Record<string, unknown>
  const count = (value: unknown): Count => (isSafeCount(value) ? value : null)
  const parts = {
    input: count(sent.input),
    output: count(sent.output),
    cacheRead: count(sent.cacheRead),
    cacheWrite: count(sent.cacheWrite),
  }
  // The sum of the four parts wins; the reported total is used when a part is unknown. A sum of 0
  // is kept, because ?? gives way to null alone.
  const increment = usageOf(parts, sumKnown(Object.values(parts)) ?? count(sent.totalTokens), 1)
  // The first response replaces the empty record. Adding to its null counts would make every
  // column unknown from then on.
  return previous.request_count === 0 ? increment : addUsage(previous, increment)
}

export const addSummaryUsage = (usage: TokenUsage, summary: SummaryUsage): TokenUsage =>
  addUsage(usage, usageOf(summary, sumKnown(Object.values(summary)), 1))

/**
 * Requires all four counts and copies just those, which matters because addSummaryUsage sums every
 * value in the object it gets.
 */
export function parseSummaryUsage(value: unknown): SummaryUsage | undefined {
  if (!isRecord(value)) return undefined
  const { input, output, cacheRead, cacheWrite } = value
  return isSafeCount(input) && isSafeCount(output) && isSafeCount(cacheRead) && isSafeCount(cacheWrite)
    ? { input, output, cacheRead, cacheWrite }
    : undefined
}

export function parseFinalSummary(value: unknown): FinalSummary | undefined {
  if (!isRecord(value)) return undefined
  const { text, source } = value
  const isKnown = source === 'model' || source === 'fallback'
  // Blank text is refused, but accepted text keeps its surrounding spaces.
  return isKnown && typeof text === 'string' && text.trim() !== '' ? { text, source } : undefined
}

export const hasNativeUsage = ({ usage_source, native_stats }: Partial<ConversationRun>): boolean =>
  usage_source === 'pi_rpc' || usage_source === 'combined' || Boolean(native_stats)
