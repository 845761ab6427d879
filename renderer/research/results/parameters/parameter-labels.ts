/*
 * Keeps the names of run parameters in three languages and turns stored frequency and direction
 * codes into words through the caller's `t`. A code it does not know gives undefined, so the
 * caller picks the fallback: `backtestParameterEntries` shows the stored frequency,
 * `factorParameterRows` shows `MISSING`.
 */
import type { Translate } from '@/renderer/research/foundation/i18n'
import type { TextTriple } from '../records/text'

/** The names of run parameters, in forms and result views alike. */
export const PARAMETER_LABELS = {
  period_start: ['开始日期', '開始日期', 'Start date'],
  period_end: ['结束日期', '結束日期', 'End date'],
  frequency: ['频率', '頻率', 'Frequency'],
  init_balance: ['初始资金', '初始資金', 'Initial capital'],
  commission_rate: ['手续费率', '手續費率', 'Commission rate'],
  /** What `commission_rate` means for futures. */
  commission_multiplier: ['手续费倍率', '手續費倍率', 'Commission multiplier'],
  slippage: ['滑点', '滑點', 'Slippage'],
  standard_symbol: ['基准指数', '基準指數', 'Benchmark'],
  margin_rate: ['保证金倍率', '保證金倍率', 'Margin multiplier'],
  adjustment_cycle: ['调仓周期', '調倉週期', 'Rebalance cycle'],
  group_number: ['分组数量', '分組數量', 'Groups'],
  factor_direction: ['因子方向', '因子方向', 'Factor direction'],
  symbols: ['ETF 标的池', 'ETF 標的池', 'ETF universe'],
  stock_pool: ['股票池', '股票池', 'Stock universe'],
  market_type: ['合约类型', '合約類型', 'Contract type'],
} as const satisfies Record<string, TextTriple>

/** "1M" means minute bars, not monthly ones. */
export function frequencyLabel(frequency: unknown, t: Translate): string | undefined {
  // The case of the letter matters: "1m" matches neither code and gives undefined.
  if (frequency === '1d') return t('日线', '日線', 'Daily')
  return frequency === '1M' ? t('分钟', '分鐘', 'Minute') : undefined
}

export function directionLabel(direction: unknown, t: Translate): string | undefined {
  // The comparison is strict, so the string "1" gets no label, and neither does 0.
  if (direction === 1) return t('正向', '正向', 'Normal')
  return direction === -1 ? t('反向', '反向', 'Inverted') : undefined
}
