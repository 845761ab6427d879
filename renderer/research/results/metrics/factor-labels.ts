/*
 * Holds the names, translations and explanations of factor metrics as lookup tables. A raw key is
 * first turned into its zh-CN label, and that label is then the key into both the translation
 * table and the help table. The zh-CN texts are therefore identifiers as well as wording: a change
 * to one, even to a space, must be made in each table that uses it, or the lookup finds nothing
 * and the caller is left with its own label or without help.
 */
import { ownEntry } from '@/renderer/utils/values'
import type { TextTriple } from '../records/text'

/** The zh-CN label of each metric key, which is in turn the key of the translation and help tables. */
const FACTOR_METRIC_LABELS: Record<string, string> = {
  ic: '因子收益 IC',
  IC_mean: 'IC 均值',
  ic_ir: 'IC IR',
  IC_IR: 'IC IR',
  rank_ic: 'Rank IC',
  Rank_IC: 'Rank IC',
  IC_std: 'IC 标准差',
  t_stat: 't 统计量',
  'p-value': 'p 值',
  monotonicity: '单调性',
  annualizedReturn: '年化收益',
  excessAnnualized: '超额年化',
  maxDrawdown: '最大回撤',
  excessMaxDrawdown: '超额最大回撤',
  annualizedVolatility: '年化波动',
  excessAnnualizedVolatility: '超额年化波动',
  turnoverRate: '换手率',
  sharpeRatio: '夏普比率',
  informationRatio: 'IR',
  IR: '信息比率',
}

/**
 * Anchored at both ends and limited to four names, so any other series key, such as
 * factor.series.IC_std, keeps its prefix and is not found in the label table.
 */
const SERIES_METRIC = /^factor\.series\.(t_stat|monotonicity|IC_mean|Rank_IC)$/

/**
 * Accepts a key or a finished label. The key factor.series.t_stat loses its prefix and becomes t
 * 统计量, whereas 年化收益 is not a key and comes back unchanged. The lookup runs once only:
 * informationRatio gives IR and stops there, although IR passed in directly gives 信息比率.
 */
export const factorMetricLabel = (keyOrLabel: string): string =>
  ownEntry(FACTOR_METRIC_LABELS, keyOrLabel.replace(SERIES_METRIC, '$1')) ?? keyOrLabel

/**
 * Each triple is zh-CN, zh-TW, en, and its first text is also its lookup key. Besides metric names
 * the list holds titles of charts and tables. A label missing here, such as 因子收益 or 最高组最大回撤, is
 * not an error: the pills then keep the label that came with the pair.
 */
const TRANSLATED_LABELS: TextTriple[] = [
  ['因子收益 IC', '因子收益 IC', 'Factor return IC'],
  ['IC 均值', 'IC 平均值', 'Mean IC'],
  ['IC IR', 'IC IR', 'IC IR'],
  ['Rank IC', 'Rank IC', 'Rank IC'],
  ['IC 标准差', 'IC 標準差', 'IC standard deviation'],
  ['t 统计量', 't 統計量', 't-statistic'],
  ['p 值', 'p 值', 'p-value'],
  ['单调性', '單調性', 'Monotonicity'],
  ['信息比率', '資訊比率', 'Information ratio'],
  ['年化收益', '年化收益', 'Annualized return'],
  ['超额年化', '超額年化', 'Annualized excess return'],
  ['最大回撤', '最大回撤', 'Max drawdown'],
  ['超额最大回撤', '超額最大回撤', 'Max excess drawdown'],
  ['年化波动', '年化波動', 'Annualized volatility'],
  ['超额年化波动', '超額年化波動', 'Annualized excess volatility'],
  ['换手率', '換手率', 'Turnover'],
  ['夏普比率', '夏普比率', 'Sharpe ratio'],
  ['IR', 'IR', 'IR'],
  ['IC 衰减', 'IC 衰減', 'IC decay'],
  ['IC 分布', 'IC 分佈', 'IC distribution'],
  ['IC 序列', 'IC 序列', 'IC series'],
  ['IC 自相关', 'IC 自相關', 'IC autocorrelation'],
  ['Rank IC 衰减', 'Rank IC 衰減', 'Rank IC decay'],
  ['Rank IC 分布', 'Rank IC 分佈', 'Rank IC distribution'],
  ['Rank IC 序列', 'Rank IC 序列', 'Rank IC series'],
  ['Rank IC 自相关', 'Rank IC 自相關', 'Rank IC autocorrelation'],
  ['最新因子值', '最新因子值', 'Latest factor values'],
  ['分组收益', '分組收益', 'Group returns'],
  ['分组累计收益', '分組累計收益', 'Cumulative group returns'],
  ['核心指标', '核心指標', 'Key metrics'],
  ['分组超额收益', '分組超額收益', 'Excess group returns'],
  ['3D 分组累计收益', '3D 分組累計收益', '3D cumulative group returns'],
]

/**
 * Built from the list so that each zh-CN text is written once and cannot differ from its key. If
 * two triples began with the same text, the later one would win.
 */
export const FACTOR_LABEL_TRANSLATIONS: Record<string, TextTriple> = Object.fromEntries(
  TRANSLATED_LABELS.map((label) => [label[0], label]),
)

/**
 * Shared by the plain drawdown and the top group's, which differ in whose curve is measured but
 * not in meaning.
 */
const DRAWDOWN_HELP: TextTriple = [
  '净值从高点到低点的最大跌幅，越小越好。',
  '淨值從高點到低點的最大跌幅，越小越好。',
  'The largest decline from a peak to a trough; lower is better.',
]

/**
 * Needed under two names, because the key IR resolves to 信息比率 while informationRatio resolves to
 * IR.
 */
const INFORMATION_RATIO_HELP: TextTriple = [
  '信息比率：超额收益相对跟踪误差的比值，越高越好。',
  '資訊比率：超額收益相對追蹤誤差的比值，越高越好。',
  'Excess return divided by tracking error; higher is better.',
]

/**
 * Keyed by zh-CN label in every locale. Some labelled metrics, such as 换手率 and 超额年化, have no
 * entry, so callers must cope with missing help. The probability keys contain spaces, as in P(IC <
 * -0.02), to match the labels of the metric rows; the data field itself is written without them.
 */
export const FACTOR_METRIC_HELP: Record<string, TextTriple> = {
  因子收益: [
    '按因子方向选中的目标分组，在分析区间内的累计收益。',
    '按因子方向選中的目標分組，在分析區間內的累計收益。',
    'Cumulative return for the target group selected by factor direction over the analysis period.',
  ],
  夏普比率: [
    '收益相对波动的性价比：越高说明单位风险赚得越多。',
    '收益相對波動的性價比：越高代表單位風險回報越高。',
    'Return relative to volatility; higher means more return per unit of risk.',
  ],
  年化收益: [
    '把区间收益换算成一年的收益率，方便不同时长比较。',
    '將區間收益換算成年收益率，方便比較不同時長。',
    'Converts period return to an annual rate for comparisons across periods.',
  ],
  最大回撤: DRAWDOWN_HELP,
  最高组最大回撤: DRAWDOWN_HELP,
  'IC 均值': [
    '因子值与下期收益的相关系数均值，衡量预测能力；越高通常越好。',
    '因子值與下期收益的相關係數平均值，用來衡量預測能力；通常越高越好。',
    'Average correlation between factor values and next-period returns; higher usually indicates stronger predictive power.',
  ],
  'Rank IC': [
    '用排序后的因子与收益算相关，比普通 IC 更抗极端值。',
    '以排序後的因子與收益計算相關性，較不受極端值影響。',
    'Correlation using ranked factor values and returns, which is less sensitive to outliers.',
  ],
  'IC 标准差': [
    'IC 的波动程度；越大说明因子表现越不稳定。',
    'IC 的波動程度；越大代表因子表現越不穩定。',
    'IC variability; higher values indicate less stable factor performance.',
  ],
  'IC IR': [
    'IC 均值 ÷ IC 标准差，综合衡量预测强度与稳定性。',
    'IC 平均值 ÷ IC 標準差，綜合衡量預測強度與穩定性。',
    'Mean IC divided by IC standard deviation, combining predictive strength and stability.',
  ],
  IR: INFORMATION_RATIO_HELP,
  信息比率: INFORMATION_RATIO_HELP,
  'P(IC < -0.02)': [
    'IC 显著为负（小于 -0.02）的概率，越低越好。',
    'IC 顯著為負（小於 -0.02）的機率，越低越好。',
    'Probability that IC is significantly negative (below -0.02); lower is better.',
  ],
  'P(IC > 0.02)': [
    'IC 显著为正（大于 0.02）的概率，越高越好。',
    'IC 顯著為正（大於 0.02）的機率，越高越好。',
    'Probability that IC is significantly positive (above 0.02); higher is better.',
  ],
  't 统计量': [
    '检验 IC 是否显著不为 0；绝对值越大越显著。',
    '檢驗 IC 是否顯著不為 0；絕對值越大代表越顯著。',
    'Tests whether IC differs significantly from zero; larger absolute values are more significant.',
  ],
  'p 值': [
    '检验结果的显著性概率，越低通常越显著。',
    '檢定結果的顯著性機率，通常越低越顯著。',
    'Probability associated with the test; lower values usually indicate stronger significance.',
  ],
  单调性: [
    '单调性 = 组年化收益与组序（1 至 N）的 Pearson 相关绝对值，保留两位小数。它表示线性趋势强度。正负相关得分相同，因此无法区分高因子组或低因子组哪组收益更高。',
    '單調性 = 組年化收益與組序（1 至 N）的 Pearson 相關絕對值，保留兩位小數。它表示線性趨勢強度。正負相關得分相同，因此無法區分高因子組或低因子組哪組收益較高。',
    'Monotonicity = |Pearson correlation(group annualized returns, group order 1 to N)|, rounded to two decimals. It measures linear trend strength. Positive and negative correlations get the same score, so it does not show whether high or low factor groups earned more.',
  ],
}
