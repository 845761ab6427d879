/*
 * Chinese titles and search labels by result field; the `Record` type demands an entry for each
 * field.
 */
import type { ResultField } from '@/renderer/research/results/records/rows'

export const RESULT_SECTION_TITLES: Record<ResultField, string> = {
  symbol_performance: '持仓与标的收益',
  trades: '交易时间线',
  logs: '策略日志',
}

export const RESULT_SEARCH_LABELS: Record<ResultField, string> = {
  symbol_performance: '搜索标的代码或名称',
  trades: '搜索标的、方向或备注',
  logs: '搜索日志内容或级别',
}
