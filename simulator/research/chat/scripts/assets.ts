/*
 * Builds the scripts in which the model creates, runs, repairs or tunes a factor or strategy in
 * the user's library. Building a script does not yet touch the library: the tool calls carry
 * callbacks that create the asset, change its source or start the job. A Work object shared by the
 * replies of one script receives the asset and the job from these callbacks. Replies that quote
 * results are therefore functions, called after the tools of the earlier replies. Their summaries
 * are read from the finished job's record.
 */
import type { Asset, AssetKind } from '../../assets/asset'
import { factorSource, strategySource } from '../../assets/samples'
import { declaredParameters, raisingLine } from '../../assets/source'
import { runKindOf } from '../../library'
import type { MarketKind } from '../../market/instruments'
import type { Run } from '../../runs/run'
import type { Tuning } from '../../runs/tuning'
import { trendScript } from '../../samples/texts'
import type { Resource } from '../runs/run-events'
import type { Reply, Script, ToolCall } from '../script'
import { clarify, SIZING_CODE } from './research'
import { assetLink, bash, fileLink, readSkill, serviceTool, write, type Task } from './task'
import { paragraphs, percent, table } from './text'

/**
 * Markets without an entry, such as `stock` and `hk`, are not recognised by words and can only
 * come from the default. The U.S. pattern is case-sensitive, so the pronoun "us" does not match,
 * and neither does "USD".
 */
const MARKET_WORDS: Record<string, RegExp | undefined> = {
  etf: /ETF/,
  future: /期货|合约|螺纹钢|沪铜|豆粕|铁矿石|原油|沪金|玻璃|股指/,
  us: /美股|\bU\.?S\b/,
}

function marketOf({ text, user }: Task): MarketKind {
  const { markets, default_market } = user.edition.capabilities
  // The edition's order of markets decides when a text names several, not the order of the words.
  // Only markets that the edition offers are tried.
  return (markets.find((market) => MARKET_WORDS[market]?.test(text)) ?? default_market) as MarketKind
}

function marketName({ t }: Task, market: string): string {
  // Most names end in a space where a title continues directly after them; analyseFactor trims it,
  // because it adds its own.
  const names: Record<string, string> = {
    stock: 'A 股',
    etf: 'ETF ',
    future: '期货',
    hk: t('港股', '港股', 'H.K. '),
    us: t('美股', '美股', 'U.S. '),
  }
  return names[market]
}

export function resourceOf(asset: Asset): Resource {
  const { kind, id, title, market, code_type, source_revision, config_revision } = asset
  // Copies the revisions as they are now, so call this after a change to the asset, not before, to
  // report the new ones.
  const fields = { title, market, code_type, source_revision, config_revision }
  // The computed key repeats the id under a name for its kind: a factor gets `factor_id`, a
  // strategy `strategy_id`.
  return { kind, id, workspace_id: 'personal', [`${kind}_id`]: id, ...fields }
}

/**
 * The first referred asset that the library can still find; ids without a result are skipped.
 * Undefined when none is left.
 */
const referredAsset = ({ assets, user }: Task) => assets.map(({ id }) => user.library.ownerOf(id)).find(Boolean)

/** The steps of one job. Later replies read `asset` and `job`, which exist once their tools have run. */
class Work {
  /**
   * The `!` only silences the compiler: until the create tool has run, this is undefined unless
   * the constructor was given an asset.
   */
  asset!: Asset
  job!: Run | Tuning

  constructor(
    private readonly task: Task,
    asset?: Asset,
  ) {
    if (asset) this.asset = asset
  }

  /**
   * Only describes the tool call. The asset comes into being when `commit` is called, which also
   * sets `this.asset` for the steps after it. The task needs an `origin` by then.
   */
  create(kind: AssetKind, title: string, market: MarketKind, code: string): ToolCall {
    const commit = () => {
      const given = { title, description: this.task.text.slice(0, 80), market, code }
      this.asset = this.task.user.library.create(kind, { ...given, sessionId: this.task.origin!().session_id })
      return resourceOf(this.asset)
    }
    return serviceTool(`yune_${kind}_save`, { save: { draft: { kind, title, market, code }, commit } })
  }

  start(what: 'startRun' | 'startTuning'): ToolCall {
    // Reads `this.asset` when the tool runs, not when the call is built. That is why `start` can
    // stand in the same list of tools as `create`, provided that it comes after it.
    const job = () => {
      this.job = this.task.user.library.start(what, this.asset, this.task.origin!())
      const shown = what === 'startRun' ? { run_id: this.job.id } : { tuning_id: this.job.id }
      // `ended` keeps the tool open until the job is over, so the next reply finds a final status
      // and metrics.
      return { resource: { ...resourceOf(this.asset), ...shown }, ended: this.job.ended }
    }
    return serviceTool(what === 'startRun' ? 'yune_run' : 'yune_tune', { job })
  }
}

/**
 * The job's link takes the asset's title too. Its kind defaults to that of a run, so a tuning has
 * to pass its own.
 */
export const assetLinks = (asset: Asset, job: { id: string }, kind: string = runKindOf(asset)) =>
  `${assetLink(asset.kind, asset.id, asset.title)} ${assetLink(kind, job.id, asset.title)}`

/** The conclusion and the key figures of a run, read from its record. */
export function runSummary({ t }: Pick<Task, 't'>, { value, asset }: Run | Tuning): string {
  // Has to be checked before the metrics are read, since a run that did not succeed need not have
  // any. Without an error message the status itself is shown as the reason.
  if (value.status !== 'succeeded') {
    const reason = (value.error as { message?: string } | undefined)?.message ?? String(value.status)
    return `${t('这次运行没有完成：', '這次執行沒有完成：', 'The run did not finish: ')}\`${reason}\``
  }
  const { total_return, annual_return, max_drawdown, sharpe } = value.metrics as Record<string, number>
  // The sign of the drawdown is dropped because the sentence and the table head already call it a
  // loss: -0.12 is shown as 0.12 in percent.
  const [total, drawdown] = [percent(total_return), percent(Math.abs(max_drawdown))]
  const done =
    asset.kind === 'factor'
      ? t('因子分析已完成。', '因子分析已完成。', 'The analysis is done. ')
      : t('回测已完成。', '回測已完成。', 'The backtest is done. ')
  const head = t(
    '总收益,年化收益,最大回撤,夏普比率',
    '總收益,年化收益,最大回撤,夏普比率',
    'Total return,Annual return,Max drawdown,Sharpe',
  )
  return paragraphs(
    done +
      t(
        `累计收益 **${total}**，最大回撤 **${drawdown}**。`,
        `累計收益 **${total}**，最大回撤 **${drawdown}**。`,
        `It returned **${total}** with a drawdown of **${drawdown}**.`,
      ),
    table(head, [[total, percent(annual_return), drawdown, sharpe.toFixed(2)]]),
  )
}

/**
 * Tries the signal in a script, backtests a strategy, writes a report and sums up. A strategy or
 * factor that the user referred to is run as it is; only without one is a new strategy created.
 */
export function backtestStrategy(task: Task): Script {
  const { t } = task
  const market = marketOf(task)
  const existing = referredAsset(task)
  const work = new Work(task, existing)
  const idea = /股息|dividend/.test(task.text)
    ? t('高股息轮动', '高股息輪動', 'dividend rotation')
    : t('双均线择时', '雙均線擇時', 'moving average timing')
  const title = marketName(task, market) + idea
  const [script, report] = ['backtest.py', 'report.md'].map((name) => `${task.folder('dual-average')}/${name}`)
  const create = existing ? [] : [work.create('strategy', title, market, strategySource(market, [5, 20]))]
  // The first two replies are plain objects, as they need no results. The last two must be
  // functions: `work.asset` and `work.job` may still be undefined while this list is built.
  return [
    {
      think: t(
        '先用脚本验证信号，再存成策略回测。',
        '先用腳本驗證訊號，再存成策略回測。',
        'Check the signal, then backtest.',
      ),
      tools: [
        write(script, trendScript(t)),
        bash('python backtest.py', ['245  0.71', '246  0.74', '247  0.78', '248  0.00', '249  0.00'].join('\n'), {
          ms: 2600,
        }),
      ],
    },
    {
      say: t(
        '信号没有用到未来数据，开始回测。',
        '訊號沒有用到未來資料，開始回測。',
        'The signal is sound; starting the backtest.',
      ),
      tools: [...create, work.start('startRun')],
    },
    () => ({ tools: [{ ...write(report, `# ${work.asset.title}\n\n${runSummary(task, work.job)}\n`), ms: 450 }] }),
    () => ({
      say: paragraphs(
        runSummary(task, work.job),
        t(
          '还可以按目标波动率调仓，波动升高时自动降低持仓：',
          '還可以按目標波動率調倉：',
          'A volatility target could size it:',
        ),
        SIZING_CODE,
        `${assetLinks(work.asset, work.job)} ${fileLink(script)} ${fileLink(report)}`,
      ),
    }),
  ]
}

export function analyseFactor(task: Task): Script {
  const { t } = task
  const market = marketOf(task)
  const existing = referredAsset(task)
  const work = new Work(task, existing)
  // Takes the number in front of the first unit of days: "60日" gives 60. A text without such a
  // number gives 20.
  const days = Number(/(\d+) ?(个交易日|個交易日|日|trading days|day)/.exec(task.text)?.[1] ?? 20)
  const momentum = `${marketName(task, market).trim()} ${days}${t(' 日动量', ' 日動量', '-day momentum')}`
  // A question about price spreads changes only the title; the source below still gets `days` and
  // the momentum name.
  const title = /价差/.test(task.text) ? '期货展期收益' : momentum
  const create = existing ? [] : [work.create('factor', title, market, factorSource(market, days, 'Momentum'))]
  return [
    {
      think: t(
        '按技能说明写因子，再看分组收益。',
        '按技能說明寫因子，再看分組收益。',
        'Write the factor, then analyse it.',
      ),
      tools: [readSkill(task, 'yune-factor'), ...create, work.start('startRun')],
    },
    () => ({ say: paragraphs(runSummary(task, work.job), assetLinks(work.asset, work.job)) }),
  ]
}

/** Removes the statement that raises, and runs the asset again. */
export function repair(task: Task): Script {
  const { t, user } = task
  const asset = referredAsset(task)
  // Work calls `origin` without checking it, so a task that lacks it is answered with a question
  // instead, as is one without an asset.
  if (!asset || !task.origin) return clarify(task)
  const work = new Work(task, asset)
  const line = raisingLine(asset.code)
  const commit = () => {
    const kept = asset.code.split('\n').filter((_, index) => index !== raisingLine(asset.code) - 1)
    user.library.writeSource(asset, kept.join('\n'))
    return resourceOf(asset)
  }
  const diagnosis = line
    ? t(
        `第 ${line} 行会抛出异常，删去后重新运行。`,
        `第 ${line} 行會拋出例外，刪去後重新執行。`,
        `Line ${line} raises; removing it.`,
      )
    : t('源码没有问题，重新运行一次。', '原始碼沒有問題，重新執行一次。', 'The source is sound; running it again.')
  // With no raising line there is nothing to save, and the asset is just run again.
  const fix = line ? [serviceTool(`yune_${asset.kind}_save`, { save: { commit } })] : []
  return [
    { say: diagnosis, tools: [...fix, work.start('startRun')] },
    () => {
      // The rerun can still fail, for instance on another statement. Then this stays empty and
      // runSummary gives the reason.
      const fixed = work.job.value.status === 'succeeded' ? t('已修复。', '已修復。', 'Fixed. ') : ''
      return { say: paragraphs(fixed + runSummary(task, work.job), assetLinks(asset, work.job)) }
    },
  ]
}

export function tune(task: Task): Script {
  // Without a referred asset the first strategy in the library is tuned; an empty library leads to
  // the question below.
  const asset = referredAsset(task) ?? task.user.library.assets('strategy').at(0)
  if (!asset || !task.origin) return clarify(task)
  const work = new Work(task, asset)
  return [
    { tools: [readSkill(task, `yune-${asset.kind}`), work.start('startTuning')] },
    () => tuningSummary(task, work.job as Tuning),
  ]
}

function tuningSummary({ t }: Task, tuning: Tuning): Reply {
  const candidates = tuning.value.candidates as { id: string; objective_value?: number | null }[]
  // Numbers candidates from 1, as the table does. A missing id gives -1 + 1 = 0, which is falsy
  // and selects the message that no candidate was valid.
  const best = candidates.findIndex(({ id }) => id === tuning.value.best_candidate_id) + 1
  // Runs and candidates are paired by position, so both lists must have the same order and there
  // must be a candidate for every run. A missing objective becomes a dash, while 0 is kept and
  // shown as 0.000.
  const rows = tuning.runs.map(({ draft }, index) => [
    String(index + 1),
    Object.entries(declaredParameters(draft.code))
      .map((entry) => entry.join('='))
      .join(' ') || '—',
    candidates[index].objective_value?.toFixed(3) ?? '—',
  ])
  const verdict = best
    ? t(
        `调优已完成，最佳候选是**第 ${best} 组**。`,
        `調優已完成，最佳候選是**第 ${best} 組**。`,
        `**Candidate ${best}** is best.`,
      )
    : t('调优没有得到有效候选。', '調優沒有得到有效候選。', 'The tuning found no valid candidate.')
  const objective = tuning.asset.kind === 'factor' ? 'Rank IC' : t('夏普比率', '夏普比率', 'Sharpe')
  const head = `${t('候选,参数', '候選,參數', 'Candidate,Parameters')},${objective}`
  return {
    say: paragraphs(verdict, table(head, rows), assetLinks(tuning.asset, tuning, `${tuning.asset.kind}_tuning`)),
  }
}
