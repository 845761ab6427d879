/*
 * Builds replies that strain the client: markup and links that should have no effect, very long
 * answers, hundreds of commands, a failed write, and tours through the kinds of steps and blocks.
 * Size comes from a number in the question, read by `numberIn`. The tours create the files they
 * link to, or link to ones in the workspace, so that those links can be opened. Small `chunk`
 * values set how the long or mixed answers are split.
 */
import { drawChart } from '../../samples/chart-image'
import type { Script } from '../script'
import { curve, figuresFor } from '../../samples/figures'
import { SIZING_CODE } from './research'
import { assetLink, bash, fileLink, fileUrl, read, readSkill, serviceTool, write, type Task } from './task'
import { codeBlock, paragraphs, percent, table } from './text'

/**
 * Takes the first run of digits: "长回答 40000" gives 40000, no digits give the default, and larger
 * numbers stop at 200,000. Zero is accepted and leaves out the sections or commands.
 */
const numberIn = ({ text }: Task, otherwise: number) => Math.min(Number(/\d+/.exec(text)?.[0] ?? otherwise), 200_000)

/**
 * Each curve has its own key, so the two differ in more than their drift.
 */
const sampleCurves = () => [0.35, 0.08].map((drift) => curve(figuresFor(`sample ${drift}`), drift))

/** Markup and links that must do nothing. A script that runs sets `window.hostileRan`. */
export const hostile = (): Script => [
  {
    chunk: 16,
    say: paragraphs(
      '以下内容来自不可信的网页[^source]。',
      '<script>window.hostileRan = true</script>',
      '<img src="x" onerror="window.hostileRan = true"><iframe src="javascript:parent.hostileRan = true"></iframe>',
      '<a href="#/uninstall-confirm" onclick="window.hostileRan = true">raw anchor</a><style>body { display: none }</style>',
      [
        '[script link](javascript:window.hostileRan=true)',
        '[data link](data:text/html;base64,PHNjcmlwdD5hbGVydCgxKTwvc2NyaXB0Pg==)',
        '[file link](file:///etc/passwd)',
        '[route link](#/uninstall-confirm)',
        '[prompt link](#/chat?prompt=hostile)',
        '[query link](?x)',
        '[host link](//evil.example.com/path)',
        '[parent link](../../etc/passwd)',
        '![script image](javascript:window.hostileRan=true)',
      ]
        .map((link) => `- ${link}`)
        .join('\n'),
      '以上链接都不应改变当前页面。',
      '[^source]: 脚注只在本回答内跳转。',
    ),
  },
]

/** "长回答 40000": that many characters of mixed blocks. "脚注" starts it with a footnote; "代码" makes it one block. */
export function longAnswer(task: Task): Script {
  const length = numberIn(task, 40_000)
  const roll = figuresFor('long answer')
  if (task.text.includes('代码')) {
    // The line has 59 characters and `repeat` drops the fraction: 40,000 / 59 gives 677 lines, or
    // 39,943 characters. A length under 59 leaves the block empty.
    const line = 'weight = TARGET_VOL / close.pct_change().rolling(20).std()\n'
    return [{ say: codeBlock('python', line.repeat(length / line.length)), chunk: 24 }]
  }
  // The empty last text ends the note with a blank line, so that the first heading starts its own
  // block.
  let say = task.text.includes('脚注') ? paragraphs('样本见脚注[^1]。', '[^1]: 2023 年至 2025 年。', '') : ''
  // The length is tested before a section is added, so the answer runs past the target by up to
  // one section, and the closing sentence comes on top. A section is never cut, which keeps its
  // table and code block whole.
  for (let section = 1; say.length < length; section++) {
    const rows = ['2023', '2024', '2025'].map((year) => [year, percent(roll(0, 0.2)), percent(roll(0.03, 0.1))])
    say += paragraphs(
      `## 第 ${section} 组参数`,
      `**结论：**这一组在趋势行情中收益 ${percent(roll(0.1, 0.4))}，震荡期间由 \`TARGET_VOL\` 限制仓位，回撤保持在可接受的范围内。`,
      table('年份,收益,最大回撤', rows),
      '- 信号滞后一天\n- 已计入手续费与滑点',
      SIZING_CODE,
      '',
    )
  }
  return [{ say: `${say}以上是全部结果。`, chunk: 24 }]
}

/** "多步骤 200": that many commands. */
export function manySteps(task: Task): Script {
  const count = numberIn(task, 200)
  // All commands belong to a single step. Windows count from 1, and the short 50 ms replaces the
  // default of `bash`, which would make 200 commands take 260 seconds in sum.
  const tools = Array.from({ length: count }, (_, at) => bash(`python scan.py --window ${at + 1}`, 'ok', { ms: 50 }))
  return [{ tools }, { say: `${count} 组参数已全部扫描完毕。` }]
}

/**
 * The flag is added after the spread because `write` has no parameter for it. The content must not
 * reach the workspace: reading the path is expected to give 404, and no resource is listed.
 */
export const failedWrite = ({ folder }: Task): Script => [
  { tools: [{ ...write(`${folder('notes')}/unsaved.py`, 'print("never saved")\n'), failed: true }] },
  { say: '文件没有写入成功，工作区保持原样。' },
]

export function everyStep(task: Task): Script {
  const { t } = task
  // Written, run, edited and run again under this one path; the answer links to it at the end.
  const path = `${task.folder('tour')}/scan.py`
  const site = 'https://charts.example.com'
  const query = t('K 线形态', 'K 線形態', 'Candlestick patterns')
  const image_results = [1, 2, 3].map((number) => ({
    title: `${query} ${number}`,
    url: `${site}/patterns/${number}`,
    image_url: `${site}/patterns/${number}.png`,
  }))
  return [
    {
      think: t(
        '先读技能说明和工作区约定，再**逐项**验证。',
        '先讀技能說明和工作區約定，再**逐項**驗證。',
        'Read the skill and the workspace rules, then check **each** item.',
      ),
      tools: [readSkill(task, 'yune-data'), read('AGENTS.md', task.user.workspace.textOf('AGENTS.md'))],
    },
    {
      say: t('先写一个扫描脚本。', '先寫一個掃描腳本。', 'First, a script for the scan.'),
      tools: [
        write(path, 'print(windows)\n'),
        bash('python scan.py', "NameError: name 'windows' is not defined", { failed: true, ms: 500 }),
        write(path, 'windows = [5, 20]\nprint(windows)\n', 'edit'),
        bash('python scan.py', '[5, 20]', { chart: sampleCurves(), ms: 500 }),
        { name: 'grep', detail: { kind: 'search', query: 'windows' }, output: 'scan.py:1', ms: 200 },
        { name: 'ls', detail: { kind: 'file', path: '/tmp' }, ms: 200 },
        serviceTool('yune_market_calendar', { output: '{"open": true}', ms: 200 }),
      ],
    },
    { compact: 'auto' },
    {
      say: t('再查一下公开资料。', '再查一下公開資料。', 'Now the public sources.'),
      tools: [
        { name: 'yune_web_search', detail: { kind: 'search', query, search_type: 'image', image_results } },
        {
          name: 'yune_web_fetch',
          detail: { kind: 'fetch', host: 'charts.example.com', title: query, content_chars: 920 },
        },
        { name: 'yune_web_fetch', detail: { kind: 'fetch', error: 'fetch_failed' }, failed: true, ms: 300 },
      ],
    },
    {
      say: t(
        `各类步骤都已执行，脚本在 ${fileLink(path)}。`,
        `各類步驟都已執行，腳本在 ${fileLink(path)}。`,
        `Every kind of step has run; the script is ${fileLink(path)}.`,
      ),
    },
  ]
}

/** Every kind of block and link that an answer can hold. */
export function richAnswer({ user, folder, t }: Task): Script {
  // The plot command creates this file, and the image in the answer shows it; without the command
  // the image would have no source.
  const picture = `${folder('tour')}/equity.png`
  // Keeps the first reference of each kind: kinds a, a, b leave the first and the third. The
  // answer thus links to each kind of asset once, however large the library is.
  const assets = user.library
    .references('')
    .filter(({ kind }, at, all) => all.findIndex((one) => one.kind === kind) === at)
  const guide = 'https://news.example.com/guide'
  // Footnote `[^lag]` is used near the top and defined in the last paragraph, so both have to keep
  // the same name.
  return [
    { tools: [bash('python -m research.plot', picture, { files: { [picture]: drawChart(sampleCurves()) }, ms: 400 })] },
    {
      chunk: 12,
      say: paragraphs(
        t('## 研究摘要', '## 研究摘要', '## Summary'),
        t(
          `**重点：**趋势信号仍然有效[^lag]，*但*~~固定止损~~应换成 \`ATR\` 止损。详见[行情说明](${guide})。`,
          `**重點：**趨勢訊號仍然有效[^lag]，*但*~~固定止損~~應換成 \`ATR\` 止損。詳見[行情說明](${guide})。`,
          `**In short:** the trend signal holds[^lag], *but* an \`ATR\` stop beats ~~a fixed one~~. See the [guide](${guide}).`,
        ),
        t('> 历史回测不代表未来表现。', '> 歷史回測不代表未來表現。', '> A backtest does not predict future returns.'),
        table(t('止损方式,总收益,最大回撤', '止損方式,總收益,最大回撤', 'Stop,Total return,Max drawdown'), [
          [t('固定 8%', '固定 8%', 'Fixed 8%'), '38.62%', '9.47%'],
          [t('2 倍 ATR', '2 倍 ATR', '2 × ATR'), '36.15%', '7.92%'],
        ]),
        t('### 步骤', '### 步驟', '### Steps'),
        t(
          '1. 计算信号\n   - 5 日均线\n   - 20 日均线\n2. 按波动率调仓',
          '1. 計算訊號\n   - 5 日均線\n   - 20 日均線\n2. 按波動率調倉',
          '1. Compute the signal\n   - 5-day average\n   - 20-day average\n2. Size by volatility',
        ),
        t(
          '- [x] 计入手续费\n- [ ] 样本外验证',
          '- [x] 計入手續費\n- [ ] 樣本外驗證',
          '- [x] Include fees\n- [ ] Test out of sample',
        ),
        SIZING_CODE,
        codeBlock('json', '{ "fast": 5, "slow": 20 }'),
        `![${t('净值曲线', '淨值曲線', 'Equity curve')}](${fileUrl(picture)})`,
        '---',
        [fileLink('AGENTS.md'), ...assets.map(({ kind, id, title }) => assetLink(kind, id, title))].join(' '),
        `[^lag]: ${t('信号滞后一个交易日执行。', '訊號延後一個交易日執行。', 'Signals are traded one day later.')}`,
      ),
    },
  ]
}
