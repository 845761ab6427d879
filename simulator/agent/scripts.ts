/** What the backend knows about the strategy that the agent runs. */
export interface StrategyContext {
  name: string
  symbols: string[]
  equity: number
  todayProfit: number
  positions: { symbol: string; direction: string; quantity: number; price: number; floatingProfit: number }[]
}

export interface Reply {
  /** An object is sent as JSON, a string as it is. */
  events: (object | string)[]
  /** Stored in the history once the reply is complete. */
  result?: { analysis: string; decisions: object[] }
  /** Instead of a normal end, the connection is cut or stays open in silence. */
  ending?: 'drop' | 'hang'
  pauseMs?: number
}

export const CHART_PATH = '/media/charts/spread.png'

const LONG_REPLY_LENGTH = 20_000

const pieces = (text: string, size: number) => text.match(new RegExp(`[^]{1,${size}}`, 'gu')) ?? []
const money = (amount: number) => amount.toLocaleString('zh-CN', { minimumFractionDigits: 2 })

/** One step of the agent: a summary on the left and its details on the right, linked by a pair id. */
function step(pairId: string, agent: string, summary: string, details: string, category = 'thinking'): object[] {
  const log = { type: 'log', log_pair_id: pairId, agent_name: agent }
  return [
    ...pieces(summary, 12).map((content) => ({ ...log, view_effect: 'left', category: 'thinking', content })),
    ...pieces(details, 24).map((content) => ({ ...log, view_effect: 'right_panel', category, content })),
  ]
}

function positionTable({ positions }: StrategyContext): string {
  if (positions.length === 0) return '当前没有持仓。'
  const rows = positions.map(
    ({ symbol, direction, quantity, price, floatingProfit }) =>
      `| ${symbol} | ${direction === 'LONG' ? '多' : '空'} | ${quantity} | ${price} | ${money(floatingProfit)} |`,
  )
  return ['| 合约 | 方向 | 手数 | 最新价 | 浮动盈亏 |', '| --- | --- | ---: | ---: | ---: |', ...rows].join('\n')
}

const steps = (context: StrategyContext) => [
  ...step('positions', '持仓分析', '正在读取账户权益和持仓。', positionTable(context)),
  ...step(
    'market',
    '行情研究',
    '正在计算价差相对 60 日均值的偏离。',
    `run_python(code="bars = load_bars('${context.symbols[0]}', days=60)\\nspread = bars.close - bars.close.mean()\\nprint(spread.iloc[-1] / spread.std())")`,
    'skill',
  ),
  ...step(
    'risk',
    '风险检查',
    '保证金和单日亏损都在限额之内。',
    '- 保证金占比：**正常**\n- 单日止损线：**未触及**\n- 在途委托：无',
  ),
]

const summary = (context: StrategyContext) =>
  `### ${context.name}\n\n当前权益 **${money(context.equity)}** 元，今日盈亏 ${money(context.todayProfit)} 元。\n\n` +
  `${positionTable(context)}\n\n价差低于 60 日均值 1.2 个标准差，建议小幅加仓。`

const decisions = ({ symbols }: StrategyContext, count: number) =>
  Array.from({ length: count }, (_, index) => ({
    action: ['buy_open', 'sell_open', 'sell_close', 'buy_close'][index % 4],
    symbol: symbols[index % symbols.length],
    amount: 1 + Math.floor(index / 2),
    remark: index === 0 ? '价差偏离扩大，**分批建仓**' : '保持组合市值中性',
  }))

/** The result streams as the text of a JSON object. */
function answer(
  context: StrategyContext,
  analysis: string,
  decisionCount: number,
  format: (result: object) => string = JSON.stringify,
): Reply {
  const result = { analysis, decisions: decisions(context, decisionCount) }
  const chunks = pieces(format(result), 20).map((content) => ({ type: 'analysis', content }))
  return { events: [{ type: 'started' }, ...steps(context), ...chunks, { type: 'done' }, '[DONE]'], result }
}

function longText(): string {
  let text = ''
  for (let number = 1; text.length < LONG_REPLY_LENGTH; number++)
    text += `### 第 ${number} 周复盘\n\n价差在均值附近**窄幅震荡**，成交量低于近期均值，信号权重随之下调。持仓保持市值中性，未触及止损。\n\n- 偏离：\`0.${number}\` 个标准差\n- 操作：继续持有\n\n`
  return text
}

/** Single quotes, bare keys and trailing commas, as a language model writes them. */
const looseJson = (result: object) =>
  JSON.stringify(result)
    .replace(/"(\w+)":/g, '$1: ')
    .replaceAll('"', "'")
    .replaceAll('}]', '},]')

const unfinished = (context: StrategyContext) => [{ type: 'started' }, ...steps(context)]

/** The first word that the message contains picks the script. */
const SCRIPTS: Record<string, (context: StrategyContext) => Reply> = {
  报错: () => ({ events: [{ type: 'started' }, { type: 'error', message: '模型服务暂时不可用，请稍后重试' }] }),
  断线: (context) => ({ events: unfinished(context), ending: 'drop' }),
  挂起: (context) => ({ events: unfinished(context), ending: 'hang' }),
  纯文本: () => {
    const analysis = '今日没有新的交易信号，继续持有当前仓位。'
    return { events: [...pieces(analysis, 6), '[DONE]'], result: { analysis, decisions: [] } }
  },
  长文: (context) => ({ ...answer(context, longText(), 0), pauseMs: 4 }),
  宽松: (context) => answer(context, summary(context), 2, looseJson),
  注入: (context) =>
    answer(context, 'analysis-decisions-block <img src=x onerror="document.title=1"> <b>原样显示</b>', 1),
  调仓: (context) => answer(context, summary(context), 7),
  图: (context) => answer(context, `近 60 日价差走势：\n\n![价差走势](${CHART_PATH})`, 0),
}

export function replyTo(message: string, context: StrategyContext): Reply {
  const script = Object.entries(SCRIPTS).find(([word]) => message.includes(word))?.[1]
  return script ? script(context) : answer(context, summary(context), 2)
}
