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
  ProductOverview,
} from './accounting-records'
import { isRecord, numberOf, reader, recordOf, textOf, unwrapItems, withLists, withTexts } from './fields'

// Normalise the accounting views: every list is a list of records and every nested record exists.

export function readPartitionOverview(data: unknown): PartitionOverview {
  const { summary, assetUnits } = recordOf(data)
  return {
    summary: recordOf(summary),
    assetUnits: unwrapItems(assetUnits).map((unit) => withTexts<AssetUnitLedger>(unit, 'assetUnitName')),
  }
}

export const readProductOverview = (data: unknown): ProductOverview => ({
  products: unwrapItems(recordOf(data).products).map((product) => withLists<PartitionProduct>(product, 'assetUnits')),
})

export function readBrokerReconciliation(data: unknown): BrokerReconciliation {
  const view = withLists<BrokerReconciliation>(data, 'metrics', 'positionDifferences', 'issues')
  return { ...view, context: recordOf(view.context), summary: recordOf(view.summary) }
}

const textList = (value: unknown) => (Array.isArray(value) ? value.map(textOf).filter(Boolean) : [])

const readBatchFields = reader<NettingHistory>({
  texts: 'symbol exchange varietyName nettingTime resultStatus resultLabel unitDisplay',
})
const readParticipant = reader<NettingParticipant>({ texts: 'assetUnitName assetUnitCode symbol' })
const readCalculation = reader<NettingCalculation>({ texts: 'targetVersion targetTime brokerSnapshotTime' })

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

export function readNettingSummary(data: unknown): NettingSummary {
  const page = (value: unknown) => ({
    items: unwrapItems(value).map(readNettingHistory),
    total: numberOf(recordOf(value).total),
  })
  const { pending, history } = recordOf(data)
  return { pending: page(pending), history: page(history) }
}

export function readNettingHistoryDetail(data: unknown): NettingHistoryDetail {
  const { history, participants, calculationProcess, availableActions } = recordOf(data)
  return {
    history: isRecord(history) ? readNettingHistory(history) : undefined,
    participants: unwrapItems(participants).map(readParticipant),
    calculationProcess: readCalculation(withLists<NettingCalculation>(calculationProcess, 'targetTerms')),
    availableActions: recordOf(availableActions),
  }
}
