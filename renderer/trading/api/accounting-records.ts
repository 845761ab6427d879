/*
 * Describes the accounting records as the readers hand them on, and holds the Chinese labels for
 * their status and type codes. Most fields are optional, so a consumer must expect undefined. An
 * `Amount` needs converting before arithmetic: '10' + 5 gives '105' in JavaScript. The label
 * tables can be looked up by any string but are checked against a closed union of known codes.
 */
import type { ListPage } from './fields'

// Records of the accounting views. Money is in yuan, ratios are fractions, quantities are lots; numbers may be text.
type Amount = number | string | null

/**
 * `readSummary` names only `assetUnitCount` as a number, so expect the amounts as text or null
 * too.
 */
export interface PartitionSummary {
  assetUnitCount?: number
  internalEquity?: Amount
  unitReservedCash?: Amount
  reservedCash?: Amount
  availableCash?: Amount
  reserveBalance?: Amount
  occupiedMargin?: Amount
  netExposureRatio?: Amount
}

/** One capital unit in the account's internal ledger. */
export interface AssetUnitLedger {
  assetUnitId: number
  assetUnitName?: string
  equity?: Amount
  availableCash?: Amount
  occupiedMargin?: Amount
  positionProfit?: Amount
  closeProfit?: Amount
  cumulativeProfit?: Amount
  netAssetValue?: Amount
}

export interface PartitionOverview {
  summary?: PartitionSummary
  assetUnits?: AssetUnitLedger[]
}

/** A group of capital units whose equity is reported as one sum. */
export interface PartitionProduct {
  /**
   * May be a number or text; 7 and '7' differ under `===`, so compare them in one form.
   */
  productId: number | string
  productName?: string
  equity?: Amount
  productNav?: Amount
  dailyReturn?: Amount
  cumulativeReturn?: Amount
  assetUnitCount?: number
  strategyCount?: number
  assetUnits?: { assetUnitId: number; assetUnitName?: string; profit?: Amount }[]
}

export interface ProductOverview {
  products?: PartitionProduct[]
}

/** One ledger figure compared with the broker's. */
export interface ReconciliationMetric {
  metric: string
  label?: string
  systemValue?: Amount
  brokerValue?: Amount
  difference?: Amount
  /** "CNY", "RATIO"; anything else is a plain number. */
  unit?: string
  /** Absent when they could not be compared. */
  matched?: boolean | null
}

export interface PositionDifference {
  symbol: string
  exchange?: string
  systemLongQty?: Amount
  systemShortQty?: Amount
  brokerLongQty?: Amount
  brokerShortQty?: Amount
  longDifference?: Amount
  shortDifference?: Amount
}

export interface ReconciliationIssue {
  /**
   * Part of the URL of the verify and resolve requests.
   */
  issueId: number
  issueType?: string
  scopeId?: number | string
  scopeType?: string
  status?: string
  note?: string
  lastObservedAt?: string
}

export interface BrokerReconciliation {
  context?: { brokerSnapshotAvailable?: boolean; brokerSnapshotTime?: string }
  /**
   * `matched` can be undefined, which is neither agreement nor a mismatch; test for false
   * explicitly to report a difference.
   */
  summary?: { matched?: boolean; mismatchedMetricCount?: number; openIssueCount?: number }
  metrics?: ReconciliationMetric[]
  positionDifferences?: PositionDifference[]
  issues?: ReconciliationIssue[]
}

/**
 * The known codes. Adding one here without a label below is a compile error.
 */
type ReconciliationIssueType =
  | 'ACCOUNT_TRADE_WITHOUT_ASSET_TRADE'
  | 'ASSET_TRADE_UNBOOKED'
  | 'UNKNOWN_ORDER'
  | 'ASSET_LEDGER_MISMATCH'
  | 'BROKER_SNAPSHOT_MISMATCH'

/**
 * The annotation permits lookup by any string, while `satisfies` demands a label for each known
 * code and rejects extra ones. An unlisted code finds undefined at run time, so
 * `issueTypeLabel('X')` gives 'X'; undefined or empty text gives '未知异常'.
 */
const ISSUE_TYPE_LABELS: Record<string, string> = {
  ACCOUNT_TRADE_WITHOUT_ASSET_TRADE: '成交未分配至资产单元',
  ASSET_TRADE_UNBOOKED: '资产成交未记账',
  UNKNOWN_ORDER: '订单状态 UNKNOWN',
  ASSET_LEDGER_MISMATCH: '资产账本不一致',
  BROKER_SNAPSHOT_MISMATCH: '柜台快照不一致',
} satisfies Record<ReconciliationIssueType, string>

/** An unknown type is shown as it came. */
export const issueTypeLabel = (type?: string) => (type ? (ISSUE_TYPE_LABELS[type] ?? type) : '未知异常')

type ReconciliationIssueStatus = 'OPEN' | 'ACKNOWLEDGED' | 'RESOLVED'

/**
 * Has no helper like `issueTypeLabel`: an unlisted status finds undefined, so the consumer needs
 * its own fallback.
 */
export const RECONCILIATION_ISSUE_STATUS_LABELS: Record<string, string> = {
  OPEN: '待处理',
  ACKNOWLEDGED: '已确认',
  RESOLVED: '已关闭',
} satisfies Record<ReconciliationIssueStatus, string>

/** A netting batch: the capital units' opposite targets in one contract. Quantities are signed: long is positive. */
export interface NettingHistory {
  /**
   * Identifies the batch in the detail, repair and ignore URLs.
   */
  historyId: number
  symbol?: string
  exchange?: string
  varietyName?: string
  nettingTime?: string
  /**
   * Signed like the other quantities, so -2 means two lots on the short side.
   */
  difference?: Amount
  managedNetQuantity?: Amount
  resultStatus?: string
  resultLabel?: string
  canRepair?: boolean
  /**
   * Filled from `participants` when the payload has no strategy list, so both may hold the same
   * entries.
   */
  participatingStrategies?: { assetUnitId?: number }[]
  participants?: { assetUnitId?: number }[]
  participatingAssetUnitCount?: number
  participatingStrategyCount?: number
  unitLabels?: string[]
  participantDisplay?: string[]
  unitDisplay?: string
  targetPositionDisplay?: string
  targetDisplay?: string
  targetLongQuantity?: Amount
  targetShortQuantity?: Amount
  targetNetQuantity?: Amount
  brokerPositionDisplay?: string
  brokerDisplay?: string
  brokerLongQuantity?: Amount
  brokerShortQuantity?: Amount
  brokerNetQuantity?: Amount
}

export interface NettingSummary {
  /** Batches that still need attention. */
  pending: ListPage<NettingHistory>
  history: ListPage<NettingHistory>
}

export interface NettingParticipant {
  assetUnitId: number
  assetUnitName?: string
  assetUnitCode?: string
  strategyName?: string
  workflowName?: string
  symbol?: string
  targetNetQuantity?: Amount
  /** False: shown, but no part of the executed target. */
  includedInExecution?: boolean
  executionScopeLabel?: string
  canLocate?: boolean
  /**
   * A true `canLocate` doesn't promise a target by type: the action and both its parts are
   * optional.
   */
  locateAction?: { assetUnitId?: number; symbol?: string }
}

export interface NettingCalculation {
  targetVersion?: string
  targetTime?: string
  previousTargetVersionCount?: number
  /**
   * A list after `readNettingHistoryDetail`, even if the payload had none.
   */
  targetTerms?: { netQuantity?: Amount }[]
  targetNetQuantity?: Amount
  managedActualNetQuantity?: Amount
  managedNetQuantity?: Amount
  differenceBeforeActiveOrders?: Amount
  pendingExecutionNetQuantity?: Amount
  brokerSnapshotTime?: string
  executionMethodLabel?: string
  internalOffsetRule?: string
}

export interface NettingHistoryDetail {
  /**
   * Undefined when the payload carried no record for the batch.
   */
  history?: NettingHistory
  participants?: NettingParticipant[]
  calculationProcess?: NettingCalculation
  /**
   * An absent flag is undefined and so reads as not allowed in a condition.
   */
  availableActions?: { canRepairAll?: boolean; canIgnoreAll?: boolean; canKeepPending?: boolean }
}

type NettingResultStatus =
  'PENDING_CONFIRMATION' | 'MANUALLY_ACCEPTED' | 'REPAIR_SUBMITTED' | 'REPAIR_PARTIAL_FAILED' | 'ALIGNED' | 'SUPERSEDED'

/**
 * `satisfies` enforces a label for each known status; an unlisted one finds undefined.
 */
export const NETTING_RESULT_LABELS: Record<string, string> = {
  PENDING_CONFIRMATION: '待人工确认',
  MANUALLY_ACCEPTED: '已忽略',
  REPAIR_SUBMITTED: '补差已提交',
  REPAIR_PARTIAL_FAILED: '部分补差失败',
  ALIGNED: '已对齐',
  SUPERSEDED: '已失效',
} satisfies Record<NettingResultStatus, string>
