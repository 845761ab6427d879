import { numberOf } from '@/renderer/trading/api/fields'
import type { RiskRule } from '@/renderer/trading/api/risk/records'
import { exact, fieldText } from '../scaling'

const SELF_TRADE_GUARD = [
  '防自成交',
  '同一主体两笔反向委托在市场相互成交前自动拦截，独立生效，无需配置。详见「账户管理 · 防自成交」。',
] as const

type RuleTexts = Record<string, readonly [label: string, description: string]>

// Each rule is listed where it is shown, in the order in which it is shown.

const UNIT_RULES: RuleTexts = {
  CONTINUOUS_BLOCK_OPEN_LOSS_RATIO: [
    '资金单元单日止损线',
    '该资金单元当日亏损占期初权益比例达到阈值时拒绝新增开仓，仅允许平仓。',
  ],
  ACCOUNT_MARGIN_RATIO_LIMIT: [
    '资金单元保证金占比上限',
    '该资金单元风险度 = 占用保证金 ÷ 权益，达到阈值时拒绝新增开仓，仅允许平仓。',
  ],
  SINGLE_SYMBOL_POSITION_MARKET_VALUE_LIMIT: [
    '单合约净持仓市值上限',
    '单一合约的净持仓市值超限即拒绝新增，防止单品种过度集中。',
  ],
  ACCOUNT_DAILY_LOSS_AMOUNT_LIMIT: [
    '单资产单元日内最大亏损额',
    '该资金单元当日浮动+平仓亏损累计超过该金额时禁止新开仓，仅允许平仓。',
  ],
  ASSET_UNIT_POSITION_CONCENTRATION_LIMIT: [
    '单资金单元持仓集中度上限',
    '该资金单元持仓总市值占该单元总权益比例超限即拒绝新增，防止单策略过度加仓。',
  ],
}

const FREQUENCY_RULES: RuleTexts = {
  DAILY_ORDER_COUNT_LIMIT: ['单合约日内报单上限', '同一合约当日报单数超限即禁止继续报单，防止策略失控导致刷单。'],
  DAILY_CANCEL_COUNT_LIMIT: ['单合约日内撤单上限', '同一合约当日撤单数超限即禁止继续撤单，交易所对撤单率有监管要求。'],
  MAX_ORDER_QUANTITY: ['单笔委托手数上限', '单笔委托超过该手数整笔拒绝，防止参数错误导致的巨量误报。'],
  DUPLICATE_ORDER_INTERVAL_SECONDS: [
    '重复报单冷却间隔',
    '同合约同方向的重复报单需间隔至少这个时间，避免脚本抖动连续重复下单。',
  ],
  DAILY_TRADE_COUNT_LIMIT: ['单合约日内成交笔数上限', '同一合约当日成交笔数超限即禁止继续报单，配合报单上限双重节流。'],
}

/** Shown as built in, or not at all. */
const OTHER_RULES: RuleTexts = {
  ASSET_UNIT_MARGIN_RATIO_LIMIT: [
    '资金单元占账户权益比例上限',
    '单一资金单元持仓市值占账户总权益比例超限即拒绝新增，防止单策略过度加仓。',
  ],
  NON_TRADING_TIME_GUARD_ENABLED: [
    '非交易时段报单拦截',
    '非连续竞价/非交易时段产生的报单在报柜台前直接拦截，避免误发早盘前委托。',
  ],
  INSTRUMENT_TRADABILITY_GUARD_ENABLED: [
    '停牌/不可交易合约报单拦截',
    '合约处于停牌、临停或不在可交易范围时，报单在报柜台前直接拦截。',
  ],
  SELF_TRADE_GUARD,
  SELF_TRADE_GUARD_ENABLED: SELF_TRADE_GUARD,
}

const ALL_RULES = { ...UNIT_RULES, ...FREQUENCY_RULES, ...OTHER_RULES }

export const UNIT_RULE_KEYS = Object.keys(UNIT_RULES)
export const FREQUENCY_RULE_KEYS = Object.keys(FREQUENCY_RULES)

export function describeRule({ ruleKey, label }: RiskRule): { label: string; description: string } {
  const entry = Object.hasOwn(ALL_RULES, ruleKey) ? ALL_RULES[ruleKey] : undefined
  return { label: entry?.[0] ?? (label || ruleKey), description: entry?.[1] ?? '启用后进入交易准入与执行门禁。' }
}

export interface EditableRule extends RiskRule {
  enabled: boolean
  /** The content of the value field, in the unit shown. */
  text: string
}

const isMarketValue = (rule: RiskRule) => rule.ruleKey === 'SINGLE_SYMBOL_POSITION_MARKET_VALUE_LIMIT'

/** How many stored units make one shown unit. */
function scaleOf(rule: RiskRule): number {
  if (rule.unit === 'RATIO') return 0.01
  return isMarketValue(rule) ? 10_000 : 1
}

const UNIT_TEXTS: Record<string, string> = { RATIO: '%', CNY: '元', COUNT_PER_DAY: '笔/日', LOT: '手', SECOND: '秒' }

export const unitText = (rule: RiskRule) =>
  isMarketValue(rule) ? '万元' : (UNIT_TEXTS[rule.unit ?? ''] ?? rule.unit ?? '')

export const shownValue = (rule: RiskRule) => fieldText((rule.ruleValue ?? 0) / scaleOf(rule))

/** What the backend applies, for the end of a message. */
export function inForceText(rule: RiskRule, isEnabled: boolean): string {
  if (!isEnabled) return '关闭'
  return rule.unit === 'BOOLEAN' ? '启用' : ` ${shownValue(rule)} ${unitText(rule)}`.replace(' %', '%')
}

/** Undefined when the field holds no number. */
export function storedValue(rule: EditableRule): number | undefined {
  const shown = numberOf(rule.text)
  return shown === undefined ? undefined : exact(Math.abs(shown) * scaleOf(rule))
}

/** The rules with these keys, in the order of the keys. */
export const editableRules = (rules: RiskRule[], keys: string[]): EditableRule[] =>
  keys
    .flatMap((key) => rules.find(({ ruleKey }) => ruleKey === key) ?? [])
    .map((rule) => ({ ...rule, enabled: Boolean(rule.enabled), text: shownValue(rule) }))

/** The self-trade guards, each key once. */
export const builtInRulesOf = (rules: RiskRule[]) =>
  rules.filter(
    (rule) => rule.ruleKey.includes('SELF_TRADE') && rule === rules.find(({ ruleKey }) => ruleKey === rule.ruleKey),
  )
