import { drawChart } from '../../samples/chart-image'
import type { Script } from '../script'
import { curve, figuresFor } from '../../samples/figures'
import { SIZING_CODE } from './research'
import { assetLink, bash, fileLink, fileUrl, read, readSkill, serviceTool, write, type Task } from './task'
import { codeBlock, paragraphs, percent, table } from './text'

const numberIn = ({ text }: Task, otherwise: number) => Math.min(Number(/\d+/.exec(text)?.[0] ?? otherwise), 200_000)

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

/** "长回答 40000": that many characters of mixed blocks. */
export function longAnswer(task: Task): Script {
  const length = numberIn(task, 40_000)
  const roll = figuresFor('long answer')
  let say = ''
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
  const tools = Array.from({ length: count }, (_, at) => bash(`python scan.py --window ${at + 1}`, 'ok', { ms: 50 }))
  return [{ tools }, { say: `${count} 组参数已全部扫描完毕。` }]
}

export const failedWrite = ({ folder }: Task): Script => [
  { tools: [{ ...write(`${folder('notes')}/unsaved.py`, 'print("never saved")\n'), failed: true }] },
  { say: '文件没有写入成功，工作区保持原样。' },
]

export function everyStep(task: Task): Script {
  const path = `${task.folder('tour')}/scan.py`
  const site = 'https://charts.example.com'
  const image_results = [1, 2, 3].map((number) => ({
    title: `K 线形态示例 ${number}`,
    url: `${site}/patterns/${number}`,
    image_url: `${site}/patterns/${number}.png`,
  }))
  return [
    {
      think: '先读技能说明和工作区约定，再**逐项**验证。',
      tools: [readSkill(task, 'yune-data'), read('AGENTS.md', task.user.workspace.textOf('AGENTS.md'))],
    },
    {
      say: '先写一个扫描脚本。',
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
      say: '再查一下公开资料。',
      tools: [
        { name: 'yune_web_search', detail: { kind: 'search', query: 'K 线形态', search_type: 'image', image_results } },
        {
          name: 'yune_web_fetch',
          detail: { kind: 'fetch', host: 'charts.example.com', title: '形态', content_chars: 920 },
        },
        { name: 'yune_web_fetch', detail: { kind: 'fetch', error: 'fetch_failed' }, failed: true, ms: 300 },
      ],
    },
    { say: `各类步骤都已执行，脚本在 ${fileLink(path)}。` },
  ]
}

/** Every kind of block and link that an answer can hold. */
export function richAnswer({ user, folder }: Task): Script {
  const picture = `${folder('tour')}/equity.png`
  const assets = user.library
    .references('')
    .filter(({ kind }, at, all) => all.findIndex((one) => one.kind === kind) === at)
  return [
    { tools: [bash('python -m research.plot', picture, { files: { [picture]: drawChart(sampleCurves()) }, ms: 400 })] },
    {
      chunk: 12,
      say: paragraphs(
        '## 研究摘要',
        '**重点：**趋势信号仍然有效[^lag]，*但*~~固定止损~~应换成 `ATR` 止损。详见[行情说明](https://news.example.com/guide)。',
        '> 历史回测不代表未来表现。',
        table('止损方式,总收益,最大回撤', [
          ['固定 8%', '38.62%', '9.47%'],
          ['2 倍 ATR', '36.15%', '7.92%'],
        ]),
        '### 步骤',
        '1. 计算信号\n   - 5 日均线\n   - 20 日均线\n2. 按波动率调仓',
        '- [x] 计入手续费\n- [ ] 样本外验证',
        SIZING_CODE,
        codeBlock('json', '{ "fast": 5, "slow": 20 }'),
        `![净值曲线](${fileUrl(picture)})`,
        '---',
        [fileLink('AGENTS.md'), ...assets.map(({ kind, id, title }) => assetLink(kind, id, title))].join(' '),
        '[^lag]: 信号滞后一个交易日执行。',
      ),
    },
  ]
}
