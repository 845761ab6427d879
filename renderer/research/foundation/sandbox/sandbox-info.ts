/*
 * Describes the sandbox's state and checks at run time that an unknown value has that shape. Small
 * rules are combined into one nested check, which the type guard at the end runs. The interface
 * and the check are written separately, so a field changed in one has to be changed in the other;
 * only the lists of states and modes serve both.
 */
import { isFiniteNumber, isSafeCount, isRecord } from '@/renderer/utils/values'
import { isIsoTimestamp } from './iso-timestamp'
import { oneOf, optional, orNull, type Rule } from '../rules'

export interface SandboxInfo {
  state: (typeof STATES)[number]
  configuration: { cpu_cores: number | null; memory_bytes: number | null }
  metrics: {
    cpu_percent: number | null
    memory_percent: number | null
    memory_used_bytes: number | null
    memory_limit_bytes: number | null
    sampled_at: string | null
    stale: boolean
  } | null
  /** How long the sandbox may stay idle before it is closed. */
  idle_seconds: number
  idle_deadline_at: string | null
  /** The service's clock at response time. */
  server_time: string
  billing: {
    mode: (typeof BILLING_MODES)[number]
    state: string
    minute_billing_policy?: string
    rate_per_minute: string
    rounding: 'ceil_minute'
    billed_minutes: number
    active_ms?: number | null
    amount: string
    started_at: string | null
    paid_until: string | null
  }
  /**
   * This time and the one in storage must be full timestamps with a zone; the other times pass as
   * any text.
   */
  prewarm_until?: string | null
  storage?: { state: (typeof STORAGE_STATES)[number]; used_bytes: number | null; sampled_at: string | null }
}

/**
 * The const assertion keeps the literal types for the unions in SandboxInfo, and the same array
 * feeds oneOf, so a state added here is both typed and accepted.
 */
const STATES = ['not_started', 'starting', 'running', 'idle', 'stopping', 'error'] as const
const BILLING_MODES = ['off', 'shadow', 'enforced'] as const
const STORAGE_STATES = ['calculating', 'ready', 'stale', 'unavailable'] as const
export const MAX_IDLE_SECONDS = 3600

const isText: Rule = (value) => typeof value === 'string'
/**
 * Fields without a rule are ignored, so extra ones do no harm. A missing field reaches its rule as
 * undefined and passes only if the rule accepts that, as optional does.
 */
const record =
  (fields: Record<string, Rule>): Rule =>
  (value) =>
    isRecord(value) && Object.entries(fields).every(([name, check]) => check(value[name]))

export const isIdleSeconds: Rule = (value) =>
  Number.isInteger(value) && (value as number) >= 0 && (value as number) <= MAX_IDLE_SECONDS

const checkInfo = record({
  state: oneOf(...STATES),
  configuration: record({ cpu_cores: orNull(isFiniteNumber), memory_bytes: orNull(isFiniteNumber) }),
  metrics: orNull(
    record({
      cpu_percent: orNull(isFiniteNumber),
      memory_percent: orNull(isFiniteNumber),
      memory_used_bytes: orNull(isFiniteNumber),
      memory_limit_bytes: orNull(isFiniteNumber),
      sampled_at: orNull(isText),
      stale: (value) => typeof value === 'boolean',
    }),
  ),
  idle_seconds: isIdleSeconds,
  idle_deadline_at: orNull(isText),
  server_time: isText,
  billing: record({
    mode: oneOf(...BILLING_MODES),
    state: isText,
    minute_billing_policy: optional(isText),
    // A decimal text with digits on both sides of any point: "0.05" and "3" pass, ".5" and "-1"
    // don't.
    rate_per_minute: (value) => typeof value === 'string' && /^\d+(?:\.\d+)?$/.test(value),
    rounding: (value) => value === 'ceil_minute',
    billed_minutes: Number.isInteger,
    active_ms: optional(orNull(isSafeCount)),
    amount: isText,
    started_at: orNull(isText),
    paid_until: orNull(isText),
  }),
  prewarm_until: optional(orNull(isIsoTimestamp)),
  storage: optional(
    record({
      state: oneOf(...STORAGE_STATES),
      used_bytes: orNull(isSafeCount),
      sampled_at: orNull(isIsoTimestamp),
    }),
  ),
})

export const isSandboxInfo = (value: unknown): value is SandboxInfo => checkInfo(value)
