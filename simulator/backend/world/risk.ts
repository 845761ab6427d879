/*
 * Decides whether a unit's order may go to the broker and records the events that follow from risk
 * checks. The order is first measured once, giving a proposal that the rules read; global and unit
 * rules are tested first, then circuit breaker, cash and thresholds. The first failure supplies
 * the message shown to the user. Rule defaults are constants, over which stored settings are laid
 * at each check.
 */
import { instructionText } from './execution'
import { accountFigures, ratio, unitFigures } from './money'
import { directionOf, marginFor, netQuantity, notional, signOf, unitLots } from './positions'
import type { Instruction, Order, RiskEvent, RuleSetting, Thresholds } from './records'
import type { Unit } from './state'
import { dayStart } from './time'
import type { World } from './world'

type Figures = { equity: number; margin: number; todayProfit: number }

/** An order about to be sent, with what the rules measure it against. */
interface Proposal {
  order: Instruction
  now: number
  figures: ReturnType<typeof unitFigures>
  /**
   * Margin and value of the order alone, at the current quote.
   */
  addedMargin: number
  addedValue: number
  /**
   * Value of the unit's net position in this contract after the order, without sign, so long and
   * short excess are limited alike.
   */
  netValueAfter: number
  /** The unit's orders of today in this contract. */
  earlier: Order[]
}

export interface Rule extends RuleSetting {
  key: string
  label: string
  unit: 'RATIO' | 'CNY' | 'COUNT_PER_DAY' | 'LOT' | 'SECOND'
  /**
   * True blocks the order. Each rule decides whether reaching the limit is enough: 500 earlier
   * orders block the next one, whereas 400 cancellations still pass and the 401st blocks.
   */
  violated(proposal: Proposal, limit: number): boolean
}

const rule = (key: string, label: string, unit: Rule['unit'], value: number, violated: Rule['violated']): Rule => ({
  key,
  label,
  unit,
  value,
  enabled: true,
  violated,
})
const disabled = (defaults: Rule): Rule => ({ ...defaults, enabled: false })

/**
 * Taking today's profit out of the equity approximates the equity at the start of the day. Equity
 * of 950,000 after a loss of 50,000 gives 50,000 / 1,000,000 = 0.05, which meets the default
 * stop-loss line. A profitable day gives a negative ratio.
 */
const lossRatio = ({ equity, todayProfit }: Figures) => ratio(-todayProfit, equity - todayProfit)
const marginRatio = ({ equity, margin }: Figures, added = 0) => ratio(margin + added, equity)

/** Checked on every order. */
export const GLOBAL_RULES: Rule[] = [
  rule(
    'DAILY_ORDER_COUNT_LIMIT',
    '单合约日内报单上限',
    'COUNT_PER_DAY',
    500,
    ({ earlier }, limit) => earlier.length >= limit,
  ),
  rule(
    'DAILY_CANCEL_COUNT_LIMIT',
    '单合约日内撤单上限',
    'COUNT_PER_DAY',
    400,
    ({ earlier }, limit) => earlier.filter(({ status }) => status === 'CANCELLED').length > limit,
  ),
  rule('MAX_ORDER_QUANTITY', '单笔委托手数上限', 'LOT', 300, ({ order }, limit) => order.quantity > limit),
  disabled(
    rule('DUPLICATE_ORDER_INTERVAL_SECONDS', '重复报单冷却间隔', 'SECOND', 3, ({ earlier, order, now }, limit) =>
      earlier.some(({ side, createdAt }) => side === order.side && now - createdAt < limit * 1000),
    ),
  ),
  rule(
    'DAILY_TRADE_COUNT_LIMIT',
    '单合约日内成交笔数上限',
    'COUNT_PER_DAY',
    450,
    ({ earlier }, limit) => earlier.filter(({ filled }) => filled > 0).length >= limit,
  ),
]

/** Checked on opening orders only: a unit can always reduce its positions. */
export const UNIT_RULES: Rule[] = [
  rule(
    'CONTINUOUS_BLOCK_OPEN_LOSS_RATIO',
    '资金单元单日止损线',
    'RATIO',
    0.05,
    ({ figures }, limit) => lossRatio(figures) >= limit,
  ),
  rule(
    'ACCOUNT_MARGIN_RATIO_LIMIT',
    '资金单元保证金占比上限',
    'RATIO',
    0.8,
    ({ figures, addedMargin }, limit) => marginRatio(figures, addedMargin) >= limit,
  ),
  rule(
    'SINGLE_SYMBOL_POSITION_MARKET_VALUE_LIMIT',
    '单合约净持仓市值上限',
    'CNY',
    20_000_000,
    ({ netValueAfter }, limit) => netValueAfter > limit,
  ),
  rule(
    'ACCOUNT_DAILY_LOSS_AMOUNT_LIMIT',
    '单资产单元日内最大亏损额',
    'CNY',
    200_000,
    ({ figures }, limit) => -figures.todayProfit > limit,
  ),
  disabled(
    rule(
      'ASSET_UNIT_POSITION_CONCENTRATION_LIMIT',
      '单资金单元持仓集中度上限',
      'RATIO',
      1,
      ({ figures, addedValue }, limit) =>
        ratio(figures.longValue + figures.shortValue + addedValue, figures.equity) > limit,
    ),
  ),
]

/**
 * The loss and margin limits are tighter than the matching unit rules, 0.05 and 0.8. With the
 * share of 0.8, a warning is due from a loss of 2.4% or a margin of 48%.
 */
export const DEFAULT_THRESHOLDS: Thresholds = {
  dailyLossLimit: 0.03,
  marginRatioLimit: 0.6,
  nearThresholdRatio: 0.8,
  enabled: true,
}

/**
 * Converting back to a number drops trailing zeros and rounding noise, so 0.03 reads "3%".
 */
const percentText = (fraction: number) => `${Number((fraction * 100).toFixed(2))}%`

function limitText({ unit, value }: Rule): string {
  if (unit === 'RATIO') return percentText(value)
  return `${value.toLocaleString('zh-CN')} ${{ CNY: '元', COUNT_PER_DAY: '笔', LOT: '手', SECOND: '秒' }[unit]}`
}

/**
 * Works on copies, leaving the default rules untouched. A rule without a stored setting keeps its
 * default value and enabled flag.
 */
export const withSettings = (rules: Rule[], settings: Record<string, RuleSetting>): Rule[] =>
  rules.map((defaults) => ({ ...defaults, ...settings[defaults.key] }))

/** The threshold that the figures have reached, each limit scaled by `share`. */
function reachedThreshold(thresholds: Thresholds, figures: Figures, share: number, addedMargin = 0) {
  const { enabled, dailyLossLimit, marginRatioLimit } = thresholds
  if (!enabled) return undefined
  // Loss is tested before margin, so it names the threshold when both are reached. The text quotes
  // the full limit even when a smaller share triggered it.
  if (lossRatio(figures) >= dailyLossLimit * share) return `单日止损线 ${percentText(dailyLossLimit)}`
  if (marginRatio(figures, addedMargin) >= marginRatioLimit * share)
    return `保证金上限 ${percentText(marginRatioLimit)}`
  return undefined
}

export const isNearThreshold = (thresholds: Thresholds, figures: Figures) =>
  reachedThreshold(thresholds, figures, thresholds.nearThresholdRatio) !== undefined

/** Why the order must not reach the broker; undefined when it may. */
export function riskViolation(world: World, unit: Unit, order: Instruction): string | undefined {
  const { state } = world
  const { symbol, quantity } = order
  // An instruction carries no price of its own, so the live quote stands in for it in margin and
  // value.
  const price = state.prices[symbol]
  const today = dayStart(state.day)
  // Meaningful for opening orders, and only the unit rules, which run just for those, read the
  // result. With 3 net long, opening 5 short gives 3 - 5 = -2, valued as 2 contracts.
  const netAfter = netQuantity(unitLots(state, unit), symbol) + signOf(directionOf(order)) * quantity
  const proposal: Proposal = {
    order,
    now: world.now(),
    figures: unitFigures(state, unit),
    addedMargin: marginFor(order, price),
    addedValue: notional(order, price),
    netValueAfter: notional({ symbol, quantity: Math.abs(netAfter) }, price),
    earlier: state.orders.filter(
      (each) => each.unitId === unit.id && each.symbol === symbol && each.createdAt >= today,
    ),
  }
  const opening = order.offset === 'OPEN'
  const rules = [
    ...withSettings(GLOBAL_RULES, state.globalRules),
    ...(opening ? withSettings(UNIT_RULES, unit.rules) : []),
  ]
  // Global rules come first in the list, so they win when several are broken.
  const broken = rules.find((each) => each.enabled && each.violated(proposal, each.value))
  if (broken) return `超过${broken.label} ${limitText(broken)}`
  // Closing orders leave here: neither the circuit breaker nor a lack of cash or a reached
  // threshold may keep a unit from reducing its position.
  if (!opening) return undefined
  if (unit.circuitBroken) return '资金单元已熔断'
  if (proposal.addedMargin > proposal.figures.availableCash) return '可用资金不足'
  const account = world.account(unit.accountId)
  const ofUnit = reachedThreshold(unit.thresholds, proposal.figures, 1, proposal.addedMargin)
  // The account is judged on its own equity and loss, but with the margin of this order added. The
  // unit's threshold takes precedence in the message.
  const ofAccount = reachedThreshold(account.thresholds, accountFigures(state, account), 1, proposal.addedMargin)
  return ofUnit ? `达到资金单元${ofUnit}` : ofAccount && `达到账号${ofAccount}`
}

export function recordRiskEvent(
  world: World,
  unit: Unit,
  event: Pick<RiskEvent, 'type' | 'content'> & Partial<RiskEvent>,
): void {
  const scope = { accountId: unit.accountId, unitId: unit.id }
  // The event is spread last, so a caller can replace defaults such as the PENDING status, as
  // recordSelfTrade does.
  world.state.riskEvents.push({ id: world.nextId(), ...scope, occurredAt: world.now(), status: 'PENDING', ...event })
}

export function recordSelfTrade(world: World, unit: Unit, intercepted: NonNullable<RiskEvent['intercepted']>): void {
  const content = `${instructionText(intercepted)}与同账号在途反向委托价格交叉，存在自成交风险`
  recordRiskEvent(world, unit, { type: 'SELF_TRADE_BLOCKED', status: 'RESOLVED', content, intercepted })
  // The log repeats the event's text and adds that the order was stopped, at warning level.
  world.logUnit(unit, 'ORDER', `${content}，已拦截`, 2)
}
