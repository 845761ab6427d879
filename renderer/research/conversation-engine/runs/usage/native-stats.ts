/*
 * Turns the untyped statistics on a run's events into one summary: the newest readable figures,
 * how much they grew since the first readable baseline, and a status saying how far they can be
 * used. Parsing is strict about counts and cost, so a damaged event is passed over and a
 * neighbouring one used instead. Results are remembered in two weak maps keyed by object identity,
 * one per event and one per event array. New data therefore has to arrive in new objects: pushing
 * onto an array that was already summarized still returns the old summary.
 */
import {
  MESSAGE_COUNTS,
  TOKEN_COUNTS,
  type NativeEvent,
  type NativeSessionStats,
  type NativeSummary,
  type StatsStatus,
} from '@/renderer/research/foundation/records/native-stats'
import { isNonNegative, isSafeCount, isRecord } from '@/renderer/utils/values'
import { isSet, textOf } from '../values'

function parseNativeStats(value: unknown): NativeSessionStats | null {
  if (!isRecord(value) || !isRecord(value.tokens)) return null
  const { sessionId, sessionFile, collected_at, cost, contextUsage } = value
  const messages = countsOf(value, MESSAGE_COUNTS)
  const tokens = countsOf(value.tokens, TOKEN_COUNTS)
  if (typeof sessionId !== 'string' || sessionId === '' || !messages || !tokens || !isNonNegative(cost)) return null
  // Absent and malformed differ here: undefined or null leaves the field out, while a value that
  // fails to parse gives null and rejects the whole record.
  const context = isSet(contextUsage) ? parseContextUsage(contextUsage) : undefined
  if (context === null) return null
  return {
    sessionId,
    ...messages,
    tokens,
    cost,
    ...(textOf(sessionFile) !== undefined && { sessionFile: sessionFile as string }),
    ...(textOf(collected_at) !== undefined && { collected_at: collected_at as string }),
    ...(context && { contextUsage: context }),
  }
}

/**
 * All or nothing: one missing or invalid count voids the set, so later arithmetic never meets a
 * gap. Keys outside the list are dropped.
 */
function countsOf<Name extends string>(source: Record<string, unknown>, names: readonly Name[]) {
  const counts = {} as Record<Name, number>
  for (const name of names) {
    const count = source[name]
    if (!isSafeCount(count)) return null
    counts[name] = count
  }
  return counts
}

function parseContextUsage(value: unknown): NativeSessionStats['contextUsage'] | null {
  if (!isRecord(value)) return null
  const { tokens, contextWindow, percent } = value
  // A window of 0 is refused, whereas tokens and percent may be null, meaning not known.
  if (!isSafeCount(contextWindow) || contextWindow === 0) return null
  if (!(tokens === null || isSafeCount(tokens)) || !(percent === null || isNonNegative(percent))) return null
  return { tokens, contextWindow, percent }
}

/** Cached, because a run's statistics are read again on every event. */
const parsedStats = new WeakMap<NativeEvent, NativeSessionStats | null>()
const summaries = new WeakMap<readonly NativeEvent[], NativeSummary>()

function statsOf(event: NativeEvent): NativeSessionStats | null {
  const known = parsedStats.get(event)
  // Null is a cached result too, for unreadable statistics, so the test is against undefined; a
  // truthiness check would parse such events again each time.
  if (known !== undefined) return known
  const stats = parseNativeStats(event.stats)
  parsedStats.set(event, stats)
  return stats
}

export function summarizeNativeStats(events: readonly NativeEvent[]): NativeSummary {
  const known = summaries.get(events)
  if (known) return known
  const summary = summarize(events)
  summaries.set(events, summary)
  return summary
}

function summarize(events: readonly NativeEvent[]): NativeSummary {
  const latest = events.findLast((event) => statsOf(event) !== null)
  const first = events.find((event) => event.phase === 'baseline' && statsOf(event) !== null)
  const current = latest ? statsOf(latest) : null
  const baseline = first ? statsOf(first) : null
  // When the newest readable event is itself a baseline, nothing has been measured after it, so
  // there is no growth rather than a growth of 0.
  const growth = current && baseline && latest?.phase !== 'baseline' ? growthSince(baseline, current) : null
  return {
    native_stats: current && latest?.collected_at ? { ...current, collected_at: latest.collected_at } : current,
    usage_delta: growth && growth.tokens,
    cost: { turn_usd: growth && growth.cost, session_usd: current && current.cost },
    stats_status: statusOf(events, current, growth !== null),
  }
}

/** No delta when the two belong to different sessions or a count decreased. */
function growthSince(baseline: NativeSessionStats, current: NativeSessionStats) {
  // Equal counts pass, so an idle stretch gives a delta of zeros, which still counts as growth for
  // the status.
  const messagesGrew = MESSAGE_COUNTS.every((name) => current[name] >= baseline[name])
  const tokensGrew = TOKEN_COUNTS.every((name) => current.tokens[name] >= baseline.tokens[name])
  if (baseline.sessionId !== current.sessionId || !messagesGrew || !tokensGrew || current.cost < baseline.cost) {
    return null
  }
  // Copied because current is the object held in parsedStats; subtracting in place would spoil
  // later reads. With 100 tokens at the baseline and 140 now, the copy ends at 40.
  const tokens = { ...current.tokens }
  for (const name of TOKEN_COUNTS) tokens[name] -= baseline.tokens[name]
  return { tokens, cost: current.cost - baseline.cost }
}

function statusOf(events: readonly NativeEvent[], current: NativeSessionStats | null, hasGrowth: boolean): StatsStatus {
  const last = events.at(-1)
  if (!last) return 'legacy'
  if (!current) return 'unavailable'
  // The last event must be final and readable itself. With a baseline, a readable later event and
  // an unreadable final one, a delta exists but the status stays partial.
  return hasGrowth && last.phase === 'final' && statsOf(last) ? 'available' : 'partial'
}
