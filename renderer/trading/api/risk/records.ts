/*
 * Declares the shapes of risk data and reads them from untyped answers. Flat fields are converted
 * by functions made with reader(), while lists are unwrapped first and then mapped. Single-row
 * readers such as readConfiguration and readRiskEvent are exported for use on paged lists; the
 * overview and rule readers take a whole answer.
 */
import { reader, recordOf, unwrapItems } from '../fields'

// Ratios are fractions, money is in yuan.

export type RiskScopeType = 'REAL_ACCOUNT' | 'ASSET_UNIT'
/**
 * The values that can be sent when an event is handled. RiskEvent keeps its own handlingStatus as
 * a plain string, so other values can be read.
 */
export type RiskHandlingStatus = 'PENDING' | 'ACKNOWLEDGED' | 'RESOLVED'
/**
 * Says how a rule's value is meant: 0.3 with RATIO is 30 percent, 3 with LOT is three lots.
 */
type RiskRuleUnit = 'RATIO' | 'CNY' | 'COUNT_PER_DAY' | 'LOT' | 'SECOND' | 'BOOLEAN'

/**
 * The counts may be unset, but the list of running strategies is set in each overview that
 * readRiskOverview returns.
 */
export interface RiskOverview {
  stoppedStrategyCount?: number
  nearThresholdCount?: number
  todayInterceptCount?: number
  pendingDifferenceCount?: number
  runningStrategyCount?: number
  runningStrategies: { strategyName?: string; assetUnitName?: string; name?: string }[]
}

/** The thresholds of one account or capital unit. */
export interface RiskConfiguration {
  scopeType?: RiskScopeType
  objectId?: number
  objectName?: string
  objectCode?: string
  realAccountId?: number
  assetUnitId?: number
  scopeId?: number
  accountName?: string
  accountCode?: string
  assetUnitName?: string
  strategyName?: string
  dailyLossLimit?: number
  marginRatioLimit?: number
  nearThresholdRatio?: number
  configurationEnabled?: boolean
  /** Not saved yet. */
  isNew?: boolean
}

export interface RiskEvent {
  riskEventId?: number
  occurredAt?: string
  createdAt?: string
  eventType?: string
  eventCategory?: string
  severity?: string
  handlingStatus?: string
  decision?: string
  assetUnitName?: string
  accountName?: string
  accountCode?: string
  content?: string
  message?: string
  reasonCode?: string
}

/** A pre-trade rule, global or of one capital unit. */
export interface RiskRule {
  /**
   * Required, because rules are updated by key; readRules drops a rule that has none.
   */
  ruleKey: string
  ruleValue?: number
  unit?: RiskRuleUnit
  enabled?: boolean
  label?: string
  usingSystemDefault?: boolean
}

const readCounts = reader<RiskOverview>()({
  numbers: 'stoppedStrategyCount nearThresholdCount todayInterceptCount pendingDifferenceCount runningStrategyCount',
})

export function readRiskOverview(data: unknown): RiskOverview {
  // The list is accepted under three names. The first that is neither null nor undefined wins, so
  // an empty runningStrategies stays empty and does not fall through to the next name. Its items
  // are passed on without a reader of their own.
  const { runningStrategies, runningStrategyItems, runningAssetUnits } = recordOf(data)
  return {
    ...readCounts(data),
    runningStrategies: unwrapItems(runningStrategies ?? runningStrategyItems ?? runningAssetUnits),
  }
}

/**
 * The account code may also arrive as "realAccountCode". The ids are read side by side, and none
 * is filled in from another.
 */
export const readConfiguration = reader<RiskConfiguration>()({
  texts: 'scopeType objectName objectCode accountName accountCode|realAccountCode assetUnitName strategyName',
  numbers: 'objectId realAccountId assetUnitId scopeId dailyLossLimit marginRatioLimit nearThresholdRatio',
})

/**
 * The riskEventId is in neither list; the second type argument names it as the exception.
 */
export const readRiskEvent = reader<RiskEvent, 'riskEventId'>()({
  texts: `occurredAt createdAt eventType eventCategory severity handlingStatus decision assetUnitName accountName
    accountCode content message reasonCode`,
})

const readRule = reader<RiskRule>()({ texts: 'ruleKey unit label', numbers: 'ruleValue' })

export const readRules = (data: unknown) =>
  unwrapItems(data)
    .map(readRule)
    .filter((rule) => rule.ruleKey)

/**
 * One answer is read twice: the rules from the answer as a whole, the built-in ones from its
 * builtInRules field. Both lists lose rules without a key.
 */
export const readGlobalRules = (data: unknown) => ({
  rules: readRules(data),
  builtInRules: readRules(recordOf(data).builtInRules),
})
