/*
 * Builds the scripts of market research: a trend backtest, a factor study, the basis, daily
 * prices, news and a chart, plus a question back when the request is too vague. Each study draws
 * its numbers from `figuresFor`, under a key made from the subject, before it returns any step.
 * The tool step and the answer after it use the same rows or strings, so what a command prints
 * agrees with what the answer claims. Nothing here starts a job in the library.
 */
import { trendScript } from '../../samples/texts'
import { drawChart } from '../../samples/chart-image'
import type { Script } from '../script'
import { curve, figuresFor, tradingDates } from '../../samples/figures'
import { bash, fileLink, write, type Task } from './task'
import { codeBlock, paragraphs, percent, shorten, signed, table } from './text'

/**
 * Base prices for `basis` and `prices`. A subject that is not listed falls back to 3000, hence the
 * `undefined` in the type.
 */
const LEVELS: Record<string, number | undefined> = {
  螺纹钢: 3180,
  沪铜: 78_200,
  豆粕: 2960,
  铁矿石: 782,
  原油: 486,
  沪金: 782,
  玻璃: 1120,
  '沪深 300 股指': 4560,
  恆生指數: 25_800,
  'Hang Seng Index': 25_800,
}

/**
 * Plain columns for a command's output; the same rows go to `table` for the answer.
 */
const printed = (rows: string[][]) => rows.map((row) => row.join('  ')).join('\n')
/**
 * Drops the year and its dash, so 2025-03-14 becomes 03-14. `basis` indexes the fifth day, so the
 * count must not shrink.
 */
const lastWeek = () => tradingDates(5).map((date) => date.slice(5))

/**
 * At a yearly volatility of 24% the weight is 0.12 / 0.24 = 0.5; at 8% it would be 1.5 and is
 * clipped to 1. Showcase and stress scripts quote the same block.
 */
export const SIZING_CODE = codeBlock(
  'python',
  `vol = ret.rolling(20).std() * 252 ** 0.5
weight = (0.12 / vol).clip(0, 1)   # TARGET_VOL = 12%
signal = (ma5 > ma20) * weight`,
)

/**
 * The fallback when no row of words matches and the question refers to no workspace path. It runs
 * no tool.
 */
export const clarify = ({ text, t }: Task): Script => [
  {
    say: t(
      `关于“${shorten(text)}”，先把范围定下来，结论才有用：

- **标的**：具体的品种、合约或股票
- **区间**：看最近几天，还是几年的规律
- **用途**：了解行情，还是要形成可以回测的规则

补充其中任意一项，我就可以取数并给出表格。`,
      `關於「${shorten(text)}」，請先補充**標的**與**時間範圍**，我會取得港股或美股資料並以表格列出結果。`,
      `For "${shorten(text)}", tell me the **instrument** and the **period**, and I will fetch the Hong Kong or U.S. data.`,
    ),
  },
]

/** A backtest by a script in the workspace, without a strategy in the library. */
export function trendStudy({ subject, t, folder }: Task): Script {
  const roll = figuresFor(subject)
  // Oldest first and without the current year: in 2025 these are 2022, 2023 and 2024. The figures
  // follow the column order of `head`: strategy, benchmark, drawdown.
  const years = [3, 2, 1].map((ago) => ({
    year: new Date().getFullYear() - ago,
    figures: [roll(0.02, 0.21), roll(-0.12, 0.17), roll(0.04, 0.11)],
  }))
  // Yearly returns compound rather than add up: 10%, 5% and 20% give 1.1 × 1.05 × 1.2 − 1 =
  // 38.60%.
  const total = percent(years.reduce((value, { figures }) => value * (1 + figures[0]), 1) - 1)
  // The worst single year stands for the whole period, so the headline matches a cell of the
  // table.
  const drawdown = percent(Math.max(...years.map(({ figures }) => figures[2])))
  // `percent` can be handed to `map` directly because it takes one parameter; `signed` would read
  // the index as its digits.
  const rows = years.map(({ year, figures }) => [String(year), ...figures.map(percent)])
  // The write and the link share this path; they must not drift apart.
  const path = `${folder(`${subject}-trend`)}/backtest.py`
  // Commas separate the columns, so a title cannot contain one, and each language needs as many
  // titles as a row has cells.
  const head = t(
    '年份,策略收益,基准收益,最大回撤',
    '年份,策略收益,基準收益,最大回撤',
    'Year,Strategy,Benchmark,Max drawdown',
  )
  return [
    {
      think: t(
        '均线定方向，20 日波动率定仓位。',
        '均線定方向，20 日波動率定倉位。',
        'Averages set the side, volatility the size.',
      ),
      tools: [
        write(path, trendScript(t)),
        bash(`python backtest.py --subject "${subject}"`, printed(rows), { ms: 2600 }),
      ],
    },
    {
      say: paragraphs(
        t(
          `回测已完成。${subject}策略近三年累计收益 **${total}**，最大回撤 **${drawdown}**。`,
          `回測已完成。${subject}策略近三年累計收益 **${total}**，最大回撤 **${drawdown}**。`,
          `The ${subject} strategy returned **${total}** over three years, with a drawdown of **${drawdown}**.`,
        ),
        table(head, rows),
        t(
          '仓位由目标波动率决定，波动升高时自动降低持仓：',
          '倉位由目標波動率決定：',
          'The position follows a volatility target:',
        ),
        SIZING_CODE,
        fileLink(path),
      ),
    },
  ]
}

export function factorStudy({ subject, t }: Task): Script {
  const roll = figuresFor(`${subject} factor`)
  // The IC is fixed to three digits here so that the command output and the answer show the same
  // text.
  const [spread, middle, ic] = [roll(0.02, 0.05), roll(0.03, 0.08), roll(0.025, 0.06).toFixed(3)]
  // The groups lie evenly around `middle`, from one `spread` below to one above. With 5% and 4%
  // they are 1%, 3%, 5%, 7% and 9%, which is why the answer gives the gap between the ends as
  // twice the spread. A positive spread keeps them rising.
  const groups = [-2, -1, 0, 1, 2].map((rank, at) => [`Q${at + 1}`, percent(middle + (rank * spread) / 2)])
  return [
    {
      think: t('按月分五组，看单调性和 IC。', '按月分五組，看單調性和 IC。', 'Five monthly groups, then the IC.'),
      tools: [bash(`python -m research.momentum "${subject}" --groups 5`, `IC ${ic}`, { ms: 2200 })],
    },
    {
      say: paragraphs(
        t(
          `${subject}的 20 日动量因子有效，但不强：IC 均值 **${ic}**，首尾两组相差 ${percent(2 * spread)}。`,
          `${subject}的 20 日動量因子有效，但不強：IC 均值 **${ic}**，首尾兩組相差 ${percent(2 * spread)}。`,
          `Momentum works for ${subject}, but weakly: the mean IC is **${ic}**.`,
        ),
        table(t('分组（动量由低到高）,年化收益', '分組（動量由低到高）,年化收益', 'Group,Annual return'), groups),
        t(
          '- **注意：**动量在震荡市里会反转，近半年的 IC 只有全样本的一半左右。\n- 每月换手约 60%，扣除成本后差距会缩小。',
          '- **注意：**動量在震盪市裡會反轉。\n- 每月換手約 60%，扣除成本後差距會縮小。',
          '- Momentum reverses in sideways markets.\n- Monthly turnover is about 60%, so costs narrow the gap.',
        ),
      ),
    },
  ]
}

/**
 * Takes the change of the basis over the week. Whole yuan are compared, so an exact zero can occur
 * and reads as flat.
 */
function courseOf(change: number): string {
  if (change > 0) return '走扩，现货比期货更强'
  return change < 0 ? '收窄，期货正在向现货靠拢' : '基本持平'
}

/** Futures only, so in the domestic edition's language only. */
export function basis({ subject }: Task): Script {
  const roll = figuresFor(`${subject} basis`)
  const level = LEVELS[subject] ?? 3000
  const days = lastWeek().map((day) => {
    // The gap stays above zero, which the answer relies on when it says that the contract trades
    // below spot. At a level of 3180 it runs from 13 to 83.
    return { day, future: Math.round(level * roll(0.985, 1.015)), gap: Math.round(level * roll(0.004, 0.026)) }
  })
  const change = days[4].gap - days[0].gap
  // Spot is derived from the other two, so each row adds up: a future of 3150 and a gap of 40 give
  // 3190.
  const rows = days.map(({ day, future, gap }) => [day, String(future + gap), String(future), signed(gap, 0)])
  const course = courseOf(change)
  return [
    {
      think: '取最近五个交易日的现货价和近月合约结算价，相减即可。',
      tools: [bash(`python -m research.basis "${subject}" --days 5`, printed(rows))],
    },
    {
      say: paragraphs(
        `${subject}近月合约仍贴水，五个交易日里基差[^basis]${course}（${signed(change, 0)} 元）。`,
        table('日期,现货,近月合约,基差', rows),
        '临近交割月时两者会自然收敛，这部分变化不代表供需转变。',
        '[^basis]: 基差为现货减近月合约结算价。',
      ),
    },
  ]
}

export function prices({ subject, t }: Task): Script {
  const roll = figuresFor(`${subject} prices`)
  const start = LEVELS[subject] ?? 3000
  // Carried from day to day by the `map` below, which therefore has to run in date order and
  // before `total` is read.
  let close = start
  const rows = lastWeek().map((day) => {
    const change = roll(-0.02, 0.02)
    // The unrounded close is kept and only its print is rounded. From 3180, +1% gives 3211.80,
    // shown as 3212; −2% then gives 3147.56, a total of −1.02%.
    close *= 1 + change
    return [day, close.toFixed(0), `${signed(change * 100)}%`, roll(90, 160).toFixed(1)]
  })
  const total = `**${signed((close / start - 1) * 100)}%**`
  // The last column is open interest in one language and turnover in the others, over the same
  // numbers.
  const head = t(
    '日期,收盘价,涨跌幅,持仓量（万手）',
    '日期,收市價,漲跌幅,成交額（十億）',
    'Date,Close,Change,Turnover (bn)',
  )
  return [
    { tools: [bash(`python -m research.daily "${subject}" --days 5`, printed(rows), { ms: 1100 })] },
    {
      say: paragraphs(
        t(
          `${subject}近五个交易日累计涨跌 ${total}。`,
          `${subject}近五個交易日累計漲跌 ${total}。`,
          `${subject} moved ${total} over the last five trading days.`,
        ),
        table(head, rows),
      ),
    },
  ]
}

export function news({ t }: Task): Script {
  const site = 'https://news.example.com'
  // Shared by the search output, the fetched page and the first link, so the cited source is the
  // one that was opened.
  const title = t('隔夜市场综述', '隔夜市場綜述', 'Overnight wrap')
  const query = t('期货 股指 隔夜 要闻', '港股 美股 隔夜 要聞', 'Hong Kong U.S. stocks overnight')
  return [
    {
      think: t(
        '先搜昨夜的消息，再打开最相关的一篇核对。',
        '先搜尋昨夜的消息，再核對原文。',
        'Search first, then check the source.',
      ),
      tools: [
        { name: 'yune_web_search', detail: { kind: 'search', query }, output: `${title}\n${site}/overnight`, ms: 1400 },
        { name: 'yune_web_fetch', detail: { kind: 'fetch', host: 'news.example.com', title, content_chars: 3180 } },
      ],
    },
    {
      say: t(
        `昨夜没有改变趋势的大事，以下三条与今天开盘有关，按影响大小排列：

1. **外盘金属回落**：伦铜夜盘小幅走低，沪铜可能跟随低开。[${title}](${site}/overnight)
2. **原油库存增加**：幅度略高于预期，能化品种开盘承压。[库存周报](${site}/inventory)
3. **资金面平稳**：短端利率变化不大，对股指影响有限。[资金日报](${site}/funding)

今天 10 点前后还有一组行业数据公布，届时波动可能放大。`,
        `昨夜有兩條消息與今天開市有關：

1. **美股科技股回落**：半導體領跌，恆生科技指數可能低開。[${title}](${site}/overnight)
2. **港元拆息持平**：對高股息板塊影響有限。[資金日報](${site}/funding)`,
        `Two stories matter for today's open:

1. **U.S. technology fell**, led by chips; Hong Kong peers may open lower. [${title}](${site}/overnight)
2. **Hong Kong rates were flat**, so dividend stocks should hold. [Funding daily](${site}/funding)`,
      ),
    },
  ]
}

export function chart({ subject, t, folder }: Task): Script {
  const roll = figuresFor(`${subject} chart`)
  const curves = [curve(roll, 0.35), curve(roll, 0.08)]
  // Curves are read against a base of 100: a last value of 112.5 becomes +12.50%.
  const [strategy, benchmark] = curves.map((values) => `${signed(values.at(-1)! - 100)}%`)
  // The printed output, the key of the created file and the link all use this path; the link would
  // lead nowhere if the key differed.
  const path = `${folder(`${subject}-chart`)}/equity.png`
  return [
    {
      think: t('把策略净值和基准画在同一张图上。', '把策略淨值和基準畫在同一張圖上。', 'Plot both on one scale.'),
      tools: [
        bash(`python -m research.plot "${subject}"`, path, { chart: curves, files: { [path]: drawChart(curves) } }),
      ],
    },
    {
      say: paragraphs(
        t(
          `图已画好。白线是${subject}策略，蓝线是基准：策略期末 ${strategy}，基准 ${benchmark}。`,
          `圖已畫好。白線是${subject}策略，藍線是基準：策略期末 ${strategy}，基準 ${benchmark}。`,
          `The white line is the ${subject} strategy (${strategy}), the blue one its benchmark (${benchmark}).`,
        ),
        fileLink(path),
      ),
    },
  ]
}
