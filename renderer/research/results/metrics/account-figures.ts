/*
 * Reads three account figures, each looked up on its own, so one result can mix both summaries; a
 * figure found in neither is null.
 */
import { asRecord, toFiniteNumber } from '../records/readers'

export function accountSummaryFigures(run: unknown) {
  const record = asRecord(run)
  const inMetrics = asRecord(asRecord(record.metrics).account_summary)
  const figure = (key: string) =>
    toFiniteNumber(inMetrics[key]) ?? toFiniteNumber(asRecord(record.account_summary)[key])
  return { market_value: figure('market_value'), margin: figure('margin'), total_fee: figure('total_fee') }
}
