/*
 * Gives a unit a fixed chat history whose texts include bold type, lists, a table and bracketed
 * headings, and whose last two exchanges carry decisions.
 */
import type { Unit } from '../world/state'
import type { World } from '../world/world'

const EXCHANGES: [message: string, analysis: string, decisions?: object[]][] = [
  ['介绍一下你的交易思路', '我跟踪**金银比**：比价低于 60 日均值一个标准差时做多黄金、做空白银，回到均值后平仓。'],
  ['单笔最多下多少手？', '黄金每次 1 手，白银按市值配平。每笔交易都会先请你确认。'],
  ['夜盘也会交易吗？', '会。夜盘流动性较好时照常计算信号，收盘前 10 分钟不再开仓。'],
  ['最近的回撤来自哪里？', '[回撤归因]\n\n主要来自白银空头：\n\n- 白银涨幅连续大于黄金\n- 比价偏离扩大，尚未触及止损'],
  [
    '止损怎么设？',
    '| 条件 | 动作 |\n| --- | --- |\n| 偏离超过 2.5 个标准差 | 减仓一半 |\n| 单日亏损达到 3% | 停止开仓 |',
  ],
  [
    '白银空头要不要减一点？',
    '白银波动率上升，建议先减 1 手。',
    [{ action: 'buy_close', symbol: 'AG2604', amount: 1, remark: '波动率上升，**降低空头敞口**' }],
  ],
  [
    '今天有什么操作建议？',
    '[市场判断]\n\n金银比回落至均值下方，可以小幅加仓对冲组合。',
    [
      { action: 'buy_open', symbol: 'AU2604', amount: 1, remark: '补回黄金多头' },
      { action: 'sell_open', symbol: 'AG2604', amount: 1, remark: '与黄金多头对冲' },
    ],
  ],
]

export function addChats(world: World, unit: Unit): void {
  // Ids are drawn in list order. A second call for the same unit would add the whole set again,
  // and the decision objects are shared between units, not copied.
  for (const [message, analysis, decisions = []] of EXCHANGES)
    world.state.chats.push({ id: world.nextId(), unitId: unit.id, message, analysis, decisions })
}
