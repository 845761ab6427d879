/*
 * Describes the columns of three tables: results by period, capital units and reviewed trades. A
 * column holds functions that take a row and give its text, tone or tag, or it names a slot
 * instead of a text. What counts as signal-only is decided in one place, for both the state of a
 * unit and the count in the summary row. Where several fields may hold the same information, the
 * order in which they are tried is part of the rule.
 */
import type { AssetUnitPerformance, StagePeriod, TradeReview } from '@/renderer/trading/api/performance/records'
import { formatQuantity, upper } from '@/renderer/trading/shared/sheets/formats'
import {
  decimalColumn,
  drawdownColumn,
  moneyColumn,
  percentColumn,
  profitColumn,
  returnColumn,
  type TagTone,
  type TextColumn,
} from '@/renderer/trading/shared/sheets/text-columns'
import { formatDateTimeText, formatSignedAmount } from '@/renderer/ui/format'
import { DRAWDOWN_HELP, SHARPE_HELP } from './performance-figures'

const PERIOD_NAMES: Record<string, string> = { TODAY: '今日', WEEK: '本周', MONTH: '本月' }

/**
 * Empty strings fall through as missing ones do. A period of WEEK without a label gives 本周, and a
 * code without a name is shown itself.
 */
function stageName({ label, periodLabel, period, periodType }: StagePeriod): string {
  const code = period || periodType || '—'
  return label || periodLabel || PERIOD_NAMES[code] || code
}

export const STAGE_COLUMNS: TextColumn<StagePeriod>[] = [
  { head: '区间', text: stageName },
  profitColumn('盈亏', (stage) => stage.profit, { help: '对应区间内浮动盈亏与已实现平仓盈亏之和。' }),
  returnColumn('收益率', (stage) => stage.returnRate, {
    help: '区间盈亏相对于区间起始有效权益的变化比例，剔除出入金影响。',
  }),
  {
    head: '交易笔数',
    align: 'right',
    help: '区间内已完成开平配对的交易笔数。',
    // A missing count is shown as 0, not as a dash.
    text: (stage) => String(stage.tradeCount ?? 0),
  },
  percentColumn('胜率', (stage) => stage.winRate, { help: '区间内盈利交易笔数 ÷ 已完成交易总笔数。' }),
  drawdownColumn('最大回撤', (stage) => stage.maxDrawdown, { help: '区间净值从阶段高点回落的最大百分比。' }),
  moneyColumn('手续费', (stage) => stage.commission, { help: '区间内成交产生的手续费累计。' }),
]

/**
 * Only the first filled mode field is looked at. The words are found anywhere in it and in either
 * case, and a unit without a mode is not signal-only.
 */
const isSignalOnly = (unit: AssetUnitPerformance) =>
  /SIGNAL_ONLY|PAPER|SHADOW|OBSERVE_ONLY/.test(
    upper(unit.tradeMode || unit.executionMode || unit.mode || unit.orderMode),
  )

/**
 * SIGNAL_ONLY is a runtime status here, separate from the mode that isSignalOnly looks at.
 */
const RUNTIME_STATES: [statuses: string[], text: string, tone: TagTone][] = [
  [['RUNNING', 'RUN', 'ACTIVE', 'STARTED'], '运行中', 'ok'],
  [['SIGNAL_ONLY'], '收盘待停', 'warn'],
  [['STARTING'], '启动中', 'warn'],
  [['STOPPING'], '停止中', 'warn'],
  [['ERROR'], '异常', 'idle'],
  [['STOPPED', 'STOP', 'INACTIVE', 'DISABLED'], '已停止', 'idle'],
]

/**
 * The mode comes before the status: a signal-only unit is shown as such even while it is running.
 */
export function unitState(unit: AssetUnitPerformance): { text: string; tone: TagTone } {
  if (isSignalOnly(unit)) return { text: '仅看信号', tone: 'warn' }
  const status = unit.runtimeStatus || unit.workflowStatus || unit.status
  // If no entry matches, the empty array lets the defaults apply, so an unlisted status is shown
  // as it came, in the idle tone, and a missing one as a dash.
  const [, text = status || '—', tone = 'idle'] = RUNTIME_STATES.find(([names]) => names.includes(upper(status))) ?? []
  return { text, tone }
}

/** A capital unit, or the account's totals under them. */
export type UnitRow = AssetUnitPerformance & { isSummary?: boolean }

/**
 * The account's metrics share their field names with a unit, so the same columns can show them.
 * The name comes last in order to replace any in the metrics. Units with the modes paper,
 * signal_only and none give "3 单元" with 1 counted.
 */
export const summaryRow = (units: AssetUnitPerformance[], metrics: AssetUnitPerformance): UnitRow => ({
  ...metrics,
  isSummary: true,
  workflowName: `${units.length} 单元 · 剔除仅信号后 ${units.filter((unit) => !isSignalOnly(unit)).length} 单元计入`,
})

/**
 * The word may stand anywhere, so agent_flow counts as an agent. Whatever else there is, also a
 * missing source, counts as a workflow.
 */
const sourceText = (unit: UnitRow) =>
  /AGENT|智能体/.test(upper(unit.source || unit.workflowType)) ? '智能体' : '工作流'

export const UNIT_COLUMNS: TextColumn<UnitRow>[] = [
  { head: '资金单元', width: '17%', slot: 'unit' },
  { head: '工作流', width: '19%', slot: 'workflow' },
  { head: '来源', width: '6.5%', text: (unit) => (unit.isSummary ? '—' : sourceText(unit)) },
  profitColumn('今日收益', (unit) => unit.todayProfit, {
    width: '12%',
    help: '今日浮动盈亏 + 平仓盈亏，按最新行情实时计算——当日口径，每天开盘重新计起。',
  }),
  returnColumn('累计收益', (unit) => unit.cumulativeReturn, {
    help: '该单元开仓以来的累计收益率 = 当前净值 - 1，净值 = 权益 ÷ 初始分配资金——历史累计口径，不是当日。',
  }),
  drawdownColumn('历史最大回撤', (unit) => unit.maxDrawdown, { width: '10%', help: DRAWDOWN_HELP }),
  decimalColumn('日夏普', (unit) => unit.todaySharpeRatio, { width: '7%', help: SHARPE_HELP }),
  percentColumn('历史胜率', (unit) => unit.winRate, {
    help: '盈利交易笔数 ÷ 总交易笔数，按开平配对逐笔核算——历史累计口径（自成立以来），不是当日胜率。',
  }),
  { head: '状态', align: 'right', width: '10%', slot: 'state' },
]

const isHolding = (trade: TradeReview) => upper(trade.status) === 'HOLDING'
const isShort = (trade: TradeReview) => upper(trade.direction) === 'SHORT'
/**
 * The trade's own result wins, then the floating one while it is held or the realized one
 * afterwards, and the net one last. With floating 2, realized 3 and net 4, a held trade gives 2
 * and a closed one 3. A result of 0 is kept.
 */
const resultOf = (trade: TradeReview) =>
  trade.singleTradePnl ?? (isHolding(trade) ? trade.floatingPnl : trade.realizedPnl) ?? trade.netPnl

export const TRADE_COLUMNS: TextColumn<TradeReview>[] = [
  { head: '资金单元', slot: 'unit' },
  { head: '合约', width: '10.6%', text: (trade) => trade.symbolLabel || trade.symbol || '—' },
  {
    head: '方向',
    width: '40px',
    text: (trade) => (isShort(trade) ? '空' : '多'),
    tone: (trade) => (isShort(trade) ? 'fall' : 'rise'),
  },
  { head: '手数', align: 'right', width: '44px', text: (trade) => String(trade.quantity ?? '—') },
  {
    head: '开仓',
    width: '13.8%',
    text: (trade) => formatDateTimeText(trade.openTime),
    // Without an opening time there is no second line, even if a price is known.
    below: (trade) => trade.openTime && `@${formatQuantity(trade.openPrice)}`,
  },
  {
    head: '平仓',
    width: '13.8%',
    text: (trade) => (trade.closeTime ? formatDateTimeText(trade.closeTime) : '持仓中'),
    below: (trade) => trade.closeTime && `@${formatQuantity(trade.closePrice)}`,
  },
  profitColumn('单笔盈亏', resultOf, {
    width: '14.3%',
    // Takes the place of the column's usual text so that a suffix can follow the amount: the
    // trade's own, or else the mark for a floating result while it is held.
    text: (trade) =>
      formatSignedAmount(resultOf(trade)) + (trade.singleTradePnlSuffix || (isHolding(trade) ? '（浮）' : '')),
  }),
  { head: '持仓时长', align: 'right', width: '9%', text: (trade) => trade.holdingDuration || '—' },
  moneyColumn('手续费', (trade) => trade.commission, { width: '7.6%' }),
  {
    head: '滑点',
    align: 'right',
    width: '52px',
    // A slippage of 0 is a real result and reads 0跳; just a missing one gives a dash.
    text: ({ slippageTicks }) => (slippageTicks === undefined ? '—' : `${formatQuantity(slippageTicks)}跳`),
  },
  {
    head: '状态',
    align: 'right',
    width: '64px',
    text: (trade) => (isHolding(trade) ? '持仓' : '已平'),
    tag: (trade) => (isHolding(trade) ? 'ok' : 'idle'),
  },
]
