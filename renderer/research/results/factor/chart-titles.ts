/** In display order. */
const IC_CHART_TITLES = {
  ic_decay_chart: 'IC 衰减',
  ic_den_chart: 'IC 分布',
  ic_seq_chart: 'IC 序列',
  ic_self_correlation_chart: 'IC 自相关',
  rank_ic_decay_chart: 'Rank IC 衰减',
  rank_ic_den_chart: 'Rank IC 分布',
  rank_ic_seq_chart: 'Rank IC 序列',
  rank_ic_self_correlation_chart: 'Rank IC 自相关',
}

/**
 * None of the keys looks like an integer, so Object.keys returns them in the order written above,
 * with the IC charts before the Rank IC ones.
 */
export const IC_CHART_KEYS = Object.keys(IC_CHART_TITLES)

/** The same in every locale. */
export const FACTOR_CHART_TITLES: Record<string, string> = {
  return_chart: '分组累计收益',
  excess_chart: '分组超额收益',
  ...IC_CHART_TITLES,
}
