/*
 * Turns the untyped payloads of the accounting views into the record types. Each exported reader
 * takes its payload apart with `recordOf`, unwraps the lists with `unwrapItems` or `readListPage`,
 * and passes entries to small field readers built once when the module loads. Those field readers
 * name which fields are texts and which are numbers; the money and quantity amounts aren't among
 * the names.
 */
import { isRecord } from '@/renderer/utils/values'
import type {
  AssetUnitLedger,
  BrokerReconciliation,
  NettingCalculation,
  NettingHistory,
  NettingHistoryDetail,
  NettingParticipant,
  NettingSummary,
  PartitionOverview,
  PartitionProduct,
  PartitionSummary,
  PositionDifference,
  ProductOverview,
  ReconciliationIssue,
  ReconciliationMetric,
} from './accounting-records'
import { reader, readListPage, recordOf, textOf, unwrapItems, withLists, withTexts, type Fields } from './fields'

// Normalise the accounting views: every list is a list of records and every nested record exists.

const readSummary = reader<PartitionSummary>()({ numbers: 'assetUnitCount' })

export function readPartitionOverview(data: unknown): PartitionOverview {
  const { summary, assetUnits } = recordOf(data)
  return {
    summary: readSummary(summary),
    assetUnits: unwrapItems(assetUnits).map((unit) => withTexts<AssetUnitLedger>(unit, 'assetUnitName')),
  }
}

const readProductFields = reader<PartitionProduct>()({ texts: 'productName', numbers: 'assetUnitCount strategyCount' })

/**
 * The spread comes first, so the normalised unit list replaces whatever the field reader left
 * under that name.
 */
const readProduct = (product: Fields): PartitionProduct => ({
  ...readProductFields(product),
  assetUnits: unwrapItems(product.assetUnits).map((unit) => withTexts<AssetUnitLedger>(unit, 'assetUnitName')),
})

/**
 * Other fields of the payload are dropped; only `products` is kept.
 */
export const readProductOverview = (data: unknown): ProductOverview => ({
  products: unwrapItems(recordOf(data).products).map(readProduct),
})

const readContext = reader<BrokerReconciliation['context']>()({ texts: 'brokerSnapshotTime' })
const readOutcome = reader<BrokerReconciliation['summary']>()({ numbers: 'mismatchedMetricCount openIssueCount' })
const readMetric = reader<ReconciliationMetric>()({ texts: 'metric label unit' })
const readDifference = reader<PositionDifference>()({ texts: 'symbol exchange' })
/**
 * `issueId` isn't among the named fields; the filter in `readBrokerReconciliation` vouches for its
 * presence.
 */
const readIssue = reader<ReconciliationIssue, 'issueId'>()({
  texts: 'issueType scopeId scopeType status note lastObservedAt',
})

export function readBrokerReconciliation(data: unknown): BrokerReconciliation {
  const { context, summary, metrics, positionDifferences, issues } = recordOf(data)
  return {
    context: readContext(context),
    summary: readOutcome(summary),
    metrics: unwrapItems(metrics).map(readMetric),
    positionDifferences: unwrapItems(positionDifferences).map(readDifference),
    // An issue without an id is dropped: no command could name it.
    issues: unwrapItems(issues)
      .filter(({ issueId }) => textOf(issueId))
      .map(readIssue),
  }
}

/**
 * Anything but an array becomes an empty list, and entries that come out as empty text are
 * dropped, so ['A', '', 'B'] gives two labels.
 */
const textList = (value: unknown) => (Array.isArray(value) ? value.map(textOf).filter(Boolean) : [])

/**
 * `readNettingHistory` takes the strategy, participant and label lists from this reader's result
 * although none is named here, so the reader has to keep unnamed fields.
 */
const readBatchFields = reader<NettingHistory, 'historyId'>()({
  texts: `symbol exchange varietyName nettingTime resultStatus resultLabel unitDisplay targetPositionDisplay
    targetDisplay brokerPositionDisplay brokerDisplay`,
  numbers: 'participatingAssetUnitCount participatingStrategyCount',
})
const readParticipant = reader<NettingParticipant, 'assetUnitId'>()({
  texts: 'assetUnitName assetUnitCode strategyName workflowName symbol executionScopeLabel',
})
const readCalculation = reader<NettingCalculation>()({
  texts: 'targetVersion targetTime brokerSnapshotTime executionMethodLabel internalOffsetRule',
  numbers: 'previousTargetVersionCount',
})

/**
 * The spread comes first so that the cleaned lists win over the raw ones. Without a strategy list
 * the participants stand in for it; an empty strategy list stays empty, since `??` replaces only
 * null and undefined.
 */
function readNettingHistory(data: unknown): NettingHistory {
  const batch = readBatchFields(data)
  return {
    ...batch,
    participatingStrategies: unwrapItems(batch.participatingStrategies ?? batch.participants),
    participants: unwrapItems(batch.participants),
    unitLabels: textList(batch.unitLabels),
    participantDisplay: textList(batch.participantDisplay),
  }
}

/**
 * Pending and past batches have the same shape and share one reader.
 */
export function readNettingSummary(data: unknown, pageSize?: number): NettingSummary {
  const { pending, history } = recordOf(data)
  return {
    pending: readListPage(pending, readNettingHistory, pageSize),
    history: readListPage(history, readNettingHistory, pageSize),
  }
}

/**
 * `history` stays undefined when the payload has no record for it, so a missing batch isn't
 * mistaken for an empty one. For the calculation, `withLists` settles `targetTerms` before the
 * field reader runs.
 */
export function readNettingHistoryDetail(data: unknown): NettingHistoryDetail {
  const { history, participants, calculationProcess, availableActions } = recordOf(data)
  return {
    history: isRecord(history) ? readNettingHistory(history) : undefined,
    participants: unwrapItems(participants).map(readParticipant),
    calculationProcess: readCalculation(withLists<NettingCalculation>(calculationProcess, 'targetTerms')),
    availableActions: recordOf(availableActions),
  }
}
