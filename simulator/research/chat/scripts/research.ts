import type { Script } from '../script'
import { curve, figuresFor, percent, signed, table, tradingDays } from './figures'

const WORKSPACE = '/home/yune/workspace'

export function backtest(subject: string): Script {
  const roll = figuresFor(subject)
  const thisYear = new Date().getFullYear()
  const years = [3, 2, 1].map((ago) => ({
    year: thisYear - ago,
    strategy: roll(0.02, 0.21),
    benchmark: roll(-0.12, 0.17),
    fall: roll(0.04, 0.11),
  }))
  const total = years.reduce((value, { strategy }) => value * (1 + strategy), 1) - 1
  const deepest = Math.max(...years.map(({ fall }) => fall))
  const best = years.reduce((a, b) => (b.strategy - b.benchmark > a.strategy - a.benchmark ? b : a))
  const rows = years.map(({ year, strategy, benchmark, fall }) => [
    String(year),
    percent(strategy),
    percent(benchmark),
    percent(fall),
  ])
  const folder = `${WORKSPACE}/strategies/trend`
  const run = `python backtest.py --subject "${subject}" --from ${years[0].year}-01-01`
  return [
    {
      think: '先看工作区里有没有现成的趋势脚本，能复用就不重写。',
      tools: [
        {
          name: 'read',
          detail: { kind: 'file', path: `${folder}/backtest.py` },
          output: 'ma5, ma20 = close.rolling(5).mean(), close.rolling(20).mean()\nsignal = (ma5 > ma20).astype(int)',
        },
      ],
    },
    {
      think: '均线信号可以直接用，还缺波动率调仓。把仓位改成按 20 日波动率缩放，再跑一遍。',
      say: '脚本里已有双均线信号，我补上波动率调仓后重新回测。',
      tools: [
        { name: 'edit', detail: { kind: 'file', path: `${folder}/backtest.py` }, ms: 400 },
        {
          name: 'bash',
          detail: { kind: 'command', command: run, exitCode: 0 },
          output: years
            .map(({ year, strategy, fall }) => `${year}  收益 ${percent(strategy)}  回撤 ${percent(fall)}`)
            .join('\n'),
          ms: 2600,
        },
      ],
    },
    {
      think: '三年都为正收益，超额集中在一年，需要说明来源。',
      say: `回测已完成。${subject}策略在 ${years[0].year} 年 1 月至 ${years[2].year} 年 12 月期间累计收益 **${percent(total)}**，最大回撤 **${percent(deepest)}**，超额主要来自 ${best.year} 年的趋势行情。

${table(['年份', '策略收益', '基准收益', '最大回撤'], rows)}

仓位由目标波动率决定，波动升高时自动降低持仓：

\`\`\`python
vol = ret.rolling(20).std() * 252 ** 0.5
weight = (0.12 / vol).clip(0, 1)   # 目标年化波动 12%
signal = (ma5 > ma20) * weight
\`\`\`

回测按收盘价成交，未计滑点。若要用于实盘，建议先加入每手 1 跳的滑点再比较一次。`,
    },
  ]
}

export function factor(subject: string): Script {
  const roll = figuresFor(`${subject}因子`)
  const spread = roll(0.02, 0.05)
  const middle = roll(0.03, 0.08)
  const groups = [-2, -1, 0, 1, 2].map((rank, at) => [`第 ${at + 1} 组`, percent(middle + (rank * spread) / 2)])
  const ic = roll(0.025, 0.06)
  return [
    {
      think: '动量因子：收盘价相对 20 个交易日前的涨幅。按月分五组，看单调性和 IC。',
      tools: [
        { name: 'write', detail: { kind: 'file', path: `${WORKSPACE}/factors/momentum_20d.py` }, ms: 500 },
        {
          name: 'bash',
          detail: { kind: 'command', command: 'python factors/momentum_20d.py --groups 5', exitCode: 0 },
          output: `IC 均值 ${ic.toFixed(4)}`,
          ms: 2200,
        },
      ],
    },
    {
      say: `${subject}的 20 日动量因子有效，但不强：IC 均值 **${ic.toFixed(3)}**，五组年化收益从低到高依次排开，首尾相差 ${percent(2 * spread)}。

${table(['分组（动量由低到高）', '年化收益'], groups)}

两点需要留意：

- 动量在震荡市里会反转，近半年的 IC 只有全样本的一半左右。
- 每月换手约 60%，扣除成本后差距会缩小。

可以再叠加 60 日波动率过滤，只在趋势清晰时使用。`,
    },
  ]
}

const LEVELS: Record<string, number> = {
  螺纹钢: 3180,
  沪铜: 78_200,
  豆粕: 2960,
  铁矿石: 782,
  原油: 486,
  沪金: 782,
  玻璃: 1120,
  '沪深 300 股指': 4560,
}

export function basis(subject: string): Script {
  const roll = figuresFor(`${subject}基差`)
  const level = LEVELS[subject] ?? 3000
  const days = tradingDays(5).map((day) => {
    const future = Math.round(level * roll(0.985, 1.015))
    return { day, future, gap: Math.round(level * roll(0.004, 0.026)) }
  })
  const change = days[4].gap - days[0].gap
  const rows = days.map(({ day, future, gap }) => [day, String(future + gap), String(future), signed(gap, 0)])
  const course = change > 0 ? '走扩，现货比期货更强' : change < 0 ? '收窄，期货正在向现货靠拢' : '基本持平'
  return [
    {
      think: '取最近五个交易日的现货价和近月合约结算价，相减即可。',
      tools: [
        {
          name: 'bash',
          detail: { kind: 'command', command: `python data/basis.py "${subject}" --days 5`, exitCode: 0 },
          output: rows.map((row) => row.join('  ')).join('\n'),
          ms: 1300,
        },
      ],
    },
    {
      say: `${subject}近月合约仍贴水，五个交易日里基差${course}（${signed(change, 0)} 元）。

${table(['日期', '现货', '近月合约', '基差'], rows)}

基差为现货减近月合约结算价。临近交割月时两者会自然收敛，这部分变化不代表供需转变。`,
    },
  ]
}

export function prices(subject: string): Script {
  const roll = figuresFor(`${subject}行情`)
  let close = LEVELS[subject] ?? 3000
  let held = roll(60, 160)
  const days = tradingDays(5).map((day) => {
    const [change, growth] = [roll(-0.02, 0.02), roll(-0.04, 0.04)]
    close *= 1 + change
    held *= 1 + growth
    return { day, close, change, held, growth }
  })
  const parted = days.filter(({ change, growth }) => change * growth < 0).map(({ day }) => day)
  const total = days.reduce((value, { change }) => value * (1 + change), 1) - 1
  const rows = days.map((day) => [day.day, day.close.toFixed(0), `${signed(day.change * 100)}%`, day.held.toFixed(1)])
  return [
    {
      tools: [
        {
          name: 'bash',
          detail: { kind: 'command', command: `python data/daily.py "${subject}" --days 5`, exitCode: 0 },
          output: rows.map((row) => row.join('  ')).join('\n'),
          ms: 1100,
        },
      ],
    },
    {
      say: `${subject}近五个交易日累计${total < 0 ? '下跌' : '上涨'} **${percent(Math.abs(total))}**。

${table(['日期', '收盘价', '涨跌幅', '持仓量（万手）'], rows)}

${parted.length > 0 ? `${parted.join('、')} 价格与持仓量方向相反，说明这些天的涨跌更多来自平仓，而不是新资金进场。` : '价格与持仓量始终同向，没有出现背离。'}`,
    },
  ]
}

export function news(): Script {
  const site = 'https://news.example.com'
  return [
    {
      think: '先搜昨夜到今早的消息，再打开最相关的一篇核对。',
      tools: [
        {
          name: 'yune_web_search',
          detail: { kind: 'search', query: '期货 股指 隔夜 要闻' },
          output: '找到 8 条结果',
          ms: 1400,
        },
        {
          name: 'yune_web_fetch',
          detail: { kind: 'fetch', host: 'news.example.com', title: '隔夜市场综述', content_chars: 3180 },
          ms: 900,
        },
      ],
    },
    {
      say: `昨夜没有改变趋势的大事，以下三条与今天开盘有关，按影响大小排列：

1. **外盘金属回落**：伦铜夜盘小幅走低，沪铜可能跟随低开。[隔夜市场综述](${site}/overnight)
2. **原油库存增加**：幅度略高于预期，能化品种开盘承压。[库存周报](${site}/inventory)
3. **资金面平稳**：短端利率变化不大，对股指影响有限。[资金日报](${site}/funding)

今天 10 点前后还有一组行业数据公布，届时波动可能放大。`,
    },
  ]
}

export function chart(subject: string): Script {
  const roll = figuresFor(`${subject}图`)
  const curves = [curve(roll, 0.35), curve(roll, 0.08)]
  const [strategy, benchmark] = curves.map((values) => values.at(-1)! / 100 - 1)
  return [
    {
      think: '把策略净值和基准画在同一张图上，起点都归一到 100。',
      tools: [
        {
          name: 'bash',
          detail: { kind: 'command', command: `python plot.py "${subject}"`, exitCode: 0 },
          output: '已生成 1 张图片',
          ms: 1800,
          chart: curves,
        },
      ],
    },
    {
      say: `图已画好。白线是${subject}策略，蓝线是基准，起点都为 100：策略期末 ${signed(strategy * 100)}%，基准 ${signed(benchmark * 100)}%。`,
    },
  ]
}
