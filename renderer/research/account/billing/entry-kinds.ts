/*
 * Classifies entries by their kind, category or billing policy for the title, charge and detail
 * code, which should share these tests so that one entry is treated alike in each.
 */
import { isActiveMinutePolicy } from '@/renderer/research/foundation/amounts/billing'
import type { BillingEntry } from './billing-api'

export const isMinuteBilledSandbox = ({ kind, billing_strategy, minute_billing_policy }: BillingEntry): boolean =>
  kind === 'sandbox' && (billing_strategy === 'sandbox_minute_v1' || isActiveMinutePolicy(minute_billing_policy))

export const isTuningEntry = ({ kind }: BillingEntry): boolean =>
  kind === 'factor_parameter_tuning' || kind === 'strategy_parameter_tuning'

/** For a kind or a category. */
export const isResearchRun = (value: string | undefined): boolean =>
  value === 'factor_backtest' || value === 'strategy_backtest'
