/*
 * Rebuilds a finished conversation from a user's stored strategy and sample files. The first round
 * reads a script, runs it, writes a report and saves the strategy; the second plots the equity of
 * that same run. The figures come from the stored run, so the history agrees with the library.
 */
import { translator } from '../../language'
import type { UserData } from '../../user-data'
import type { Script } from '../script'
import { assetLinks, resourceOf, runSummary } from './assets'
import { SIZING_CODE } from './research'
import { bash, fileLink, read, serviceTool, write } from './task'
import { paragraphs } from './text'

/** The conversation behind the newest strategy and the sample folder. A user without strategies has none. */
export function showcase({ library, workspace, edition }: UserData) {
  // Only the first listed run is checked; a strategy without runs is passed over. This also
  // guarantees the `run` taken below.
  const strategy = library.assets('strategy').find(({ runs }) => runs[0]?.value.status === 'succeeded')
  if (!strategy) return undefined
  const t = translator(edition.capabilities.default_locale)
  const [run] = strategy.runs
  // The report has to exist in the workspace, while a missing script would just be read as empty.
  const [code, report] = ['etf-trend/backtest.py', 'etf-trend/report.md']
  // The save's `commit` points to the existing strategy and run instead of producing new ones.
  const script: Script = [
    {
      think: t(
        '先看工作区里有没有现成的趋势脚本。',
        '先看工作區裡有沒有現成的趨勢腳本。',
        'Look for a script to reuse.',
      ),
      tools: [
        read(code, workspace.textOf(code)),
        bash('python backtest.py', '249  0.71', { ms: 2600 }),
        write(report, workspace.textOf(report)!),
        serviceTool('yune_strategy_save', {
          ms: 41_000,
          save: { commit: () => ({ ...resourceOf(strategy), run_id: run.id }) },
        }),
      ],
    },
    {
      say: paragraphs(
        runSummary({ t }, run),
        t(
          '还可以按目标波动率调仓，波动升高时自动降低持仓：',
          '還可以按目標波動率調倉：',
          'A volatility target could size it:',
        ),
        SIZING_CODE,
        `${assetLinks(strategy, run)} ${fileLink(code)} ${fileLink(report)}`,
      ),
    },
  ]
  const { curve } = run.value.performance_preview as { curve: { equity: number }[] }
  const plot: Script = [
    { tools: [bash('python -m research.plot', 'equity.png', { chart: [curve.map(({ equity }) => equity)] })] },
    {
      say: t(
        '图已画好，是这次回测的账户净值。',
        '圖已畫好，是這次回測的帳戶淨值。',
        'This is the equity of that backtest.',
      ),
    },
  ]
  // The order is fixed: the second question refers to the backtest of the first. The English text
  // brings its own leading space.
  const rounds = [
    { text: `${strategy.description}${t('帮我回测一下。', '幫我回測一下。', ' Please backtest it.')}`, script },
    { text: t('再把净值曲线画出来。', '再把淨值曲線畫出來。', 'Now plot the equity curve.'), script: plot },
  ]
  return { title: strategy.title, rounds }
}
