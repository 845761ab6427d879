/*
 * Builds the translated labels of the insight rows, with one set each for compute, tokens and
 * runs. Labels are later joined with their values by key, so a key here must have the same name in
 * the matching row builder, and moving a key moves its row on screen. The date arrives already
 * formatted and may be a placeholder text when there is no peak day.
 */
import type { Translate } from '@/renderer/research/foundation/i18n'
import type { RunMetric } from './activity-records'

// The keys are in display order. `date` is the day of the peak.

export const computeLabels = (t: Translate, date: string) => ({
  total: t('累计算力消耗（最近一年）', '累計算力消耗（最近一年）', 'Total Credits used (past year)'),
  peak: t(`单日算力峰值（${date}）`, `單日算力峰值（${date}）`, `Daily peak Credits (${date})`),
  days: t('算力消费天数（最近一年）', '算力消費天數（最近一年）', 'Days with Credits usage (past year)'),
  average: t('日均算力消耗（按消费日）', '每日平均算力消耗（按消費日）', 'Average daily Credits (on active days)'),
  week: t('近 7 天算力消耗（含今天）', '近 7 天算力消耗（含今天）', 'Credits used in last 7 days (including today)'),
  month: t(
    '近 30 天算力消耗（含今天）',
    '近 30 天算力消耗（含今天）',
    'Credits used in last 30 days (including today)',
  ),
  factorLifetime: t('因子分析累计算力消耗', '因子分析累計算力消耗', 'Factor analysis Credits (lifetime)'),
  factorYear: t('因子分析近一年算力消耗', '因子分析近一年算力消耗', 'Factor analysis Credits (past year)'),
  factorWeek: t('因子分析近 7 天算力消耗', '因子分析近 7 天算力消耗', 'Factor analysis Credits (last 7 days)'),
  strategyLifetime: t('策略回测累计算力消耗', '策略回測累計算力消耗', 'Strategy backtest Credits (lifetime)'),
  strategyYear: t('策略回测近一年算力消耗', '策略回測近一年算力消耗', 'Strategy backtest Credits (past year)'),
  strategyWeek: t('策略回测近 7 天算力消耗', '策略回測近 7 天算力消耗', 'Strategy backtest Credits (last 7 days)'),
})

/**
 * The wording fixes how the values must be calculated: the averages divide by days with use rather
 * than by calendar days, and the 7 and 30 day figures count today as one of their days.
 */
export const tokenLabels = (t: Translate, date: string) => ({
  total: t('Token 总量（最近一年）', 'Token 總量（最近一年）', 'Total Tokens (past year)'),
  peak: t(`单日 Token 峰值（${date}）`, `單日 Token 峰值（${date}）`, `Daily peak Tokens (${date})`),
  days: t('Token 使用天数（最近一年）', 'Token 使用天數（最近一年）', 'Days with Token use (past year)'),
  average: t('日均 Token 用量（按使用日）', '每日平均 Token 用量（按使用日）', 'Daily average Tokens (on active days)'),
  week: t(
    '近 7 天 Token 用量（含今天）',
    '近 7 天 Token 用量（含今天）',
    'Tokens used in last 7 days (including today)',
  ),
  month: t(
    '近 30 天 Token 用量（含今天）',
    '近 30 天 Token 用量（含今天）',
    'Tokens used in last 30 days (including today)',
  ),
  model: t('最常用模型（最近一年）', '最常用模型（最近一年）', 'Most used model (past year)'),
  thinking: t('最常用思考等级（最近一年）', '最常用思考強度（最近一年）', 'Most used thinking level (past year)'),
  searches: t('已发出联网搜索次数（最近一年）', '已發出網路搜尋次數（最近一年）', 'Web searches sent (past year)'),
})

/**
 * Both run metrics share one set of keys, so a single builder can fill either. Only the run name
 * and the wording of the best return depend on the metric.
 */
export function runLabels(t: Translate, date: string, metric: RunMetric) {
  const isFactor = metric === 'factor'
  // This is already translated when it goes into the longer texts below. All three variants of
  // those texts therefore contain the same run name, but only the variant in the current language
  // is picked, so the languages don't mix on screen.
  const run = isFactor ? t('因子分析', '因子分析', 'Factor analyses') : t('策略回测', '策略回測', 'Strategy backtests')
  // The English peak and best return labels leave out the kind of run, while the Chinese ones name
  // it. A change to the run name therefore doesn't reach every English label.
  return {
    peak: t(`${run}单日运行次数峰值（${date}）`, `${run}單日運行次數峰值（${date}）`, `Daily peak (${date})`),
    today: t(`今天${run}运行次数`, `今天${run}運行次數`, `${run} today`),
    week: t(
      `近 7 天${run}运行次数（含今天）`,
      `近 7 天${run}運行次數（含今天）`,
      `${run} in last 7 days (including today)`,
    ),
    month: t(
      `近 30 天${run}运行次数（含今天）`,
      `近 30 天${run}運行次數（含今天）`,
      `${run} in last 30 days (including today)`,
    ),
    total: t(`最近一年${run}运行次数`, `最近一年${run}運行次數`, `${run} in past year`),
    average: t(`${run}日均（按运行日）`, `${run}日均（按運行日）`, `Average daily ${run} (on active days)`),
    days: t('运行天数（最近一年）', '運行天數（最近一年）', 'Days with runs (past year)'),
    positive: t('正收益运行次数（最近一年）', '正收益運行次數（最近一年）', 'Positive return runs (past year)'),
    versions: t('累计创建命名版本数', '累計建立命名版本數', 'Named versions created'),
    bestReturn: isFactor
      ? t('最高因子收益（最近一年）', '最高因子收益（最近一年）', 'Highest total return (past year)')
      : t('最高回测收益（最近一年）', '最高回測收益（最近一年）', 'Highest total return (past year)'),
    maxMemory: t('最高峰值内存（最近一年）', '最高峰值記憶體（最近一年）', 'Highest peak memory (past year)'),
    averageMemory: t('平均峰值内存（最近一年）', '平均峰值記憶體（最近一年）', 'Average peak memory (past year)'),
  }
}
