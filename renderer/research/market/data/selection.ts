import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { t } from '@/renderer/research/foundation/i18n'
import type { MarketInstrument, MarketKind, MarketPeriod } from '../api/records'

/** What one load shows. It never changes: another selection gets a new load with state of its own. */
export interface MarketSelection {
  market: MarketKind
  instrument: MarketInstrument
  period: MarketPeriod
  /** With an end date only history is shown: no feed and no refresh. */
  endDate?: string
  /** Aborted when the load is replaced. */
  signal: AbortSignal
}

export const readErrorText = (error: unknown): string =>
  resolveErrorMessage(error, t('行情读取失败。', '行情讀取失敗。', 'Could not load market data.'))

export const isFollowingMarket = ({ endDate, signal }: MarketSelection): boolean =>
  !endDate && !signal.aborted && !document.hidden
