/*
 * Turns the backend's loosely shaped live trading data into the records of this folder. Each
 * reader is built from lists of field names, one for texts and one for numbers; a bar separates
 * alternative names, and the first is the name in the result. Fields outside the lists pass
 * through as they came, which the nested readers rely on to reach their inner parts. The exported
 * functions unwrap lists, apply a row reader to each item and settle what an absent part becomes.
 */
import { isRecord } from '@/renderer/utils/values'
import { numberOf, reader, recordOf, textOf, unwrapItems, type Fields } from '../fields'
import type * as Activity from './activity-records'
import type * as Unit from './records'

/**
 * The text fields of the Contract interface, put at the front of the lists whose rows extend it.
 */
const CONTRACT = 'symbol exchange varietyName'

/**
 * ready_for_trading is a boolean, so it is in neither list and is passed on unconverted.
 */
const readPreheating = reader<Unit.Preheating>()({ texts: 'state message trade_date' })
const readUnitFields = reader<Unit.AssetUnit>()({
  texts: `assetUnitName accountCode accountName updatedAt runtimeStatus runtimeError tradeMode workflowLiveTradingId
    workflowId workflowName strategyName workflowType boundWorkflowType strategyStatus strategySource
    sourceVersionId|strategyVersionId strategyUnitId`,
  numbers: 'assetUnitId realAccountId equity todayProfit positionProfit availableCash allocatedCapital',
})

/**
 * Preheating is nested, so it needs a reader of its own after the flat fields.
 */
function readUnit(row: Fields): Unit.AssetUnit {
  const unit = readUnitFields(row)
  // A row without the key leaves it absent, while a null or any other non-record under it becomes
  // undefined. Callers can thus test unit.preheating alone before using its fields.
  if ('preheating' in row) unit.preheating = isRecord(row.preheating) ? readPreheating(row.preheating) : undefined
  return unit
}

/** A unit without an id is dropped: no request could name it. */
export const readUnits = (data: unknown) =>
  unwrapItems(data)
    .map(readUnit)
    .filter((unit) => unit.assetUnitId)

/**
 * Only the id is converted, so a numeric 12 becomes "12"; the row's other fields are kept as they
 * are.
 */
export const readStrategyVersions = (data: unknown): Unit.ResearchStrategyVersion[] =>
  unwrapItems(data).map((row) => ({ ...row, strategyVersionId: textOf(row.strategyVersionId) }))

/**
 * With closeProfitToday|closeProfit, a response that only has closeProfit still fills
 * closeProfitToday. Commission works the same way.
 */
const readMetrics = reader<Unit.AccountMetrics>()({
  numbers: `equity todayProfit positionProfit availableCash occupiedMargin closeProfitToday|closeProfit
    commissionToday|commission leverageRatio netAssetValue performanceNetAssetValue longMarketValue shortMarketValue
    grossExposure netExposure netExposureRatio holdingSymbolCount holdingContractCount pendingMismatchCount`,
})
const readPerformance = reader<Unit.UnitPerformance>()({
  numbers: `cumulativeProfit todayProfit latestNav cumulativeReturn maxDrawdown winRate dailyVolatility
    todaySharpeRatio historicalVolatility|annualizedVolatility`,
})
const readBase = reader<Fields>()({ numbers: 'performanceBaseEquity allocatedCapital performanceNetAssetValue' })
const readCounts = reader<Fields>()({ numbers: 'orderCount tradeCount signalCount' })
/**
 * Shared by the dashboard itself and its two groups, which all have updatedAt. The quantity
 * belongs to the position distribution and the net asset value to the dashboard.
 */
const readGroup = reader<Fields>()({ texts: 'updatedAt', numbers: 'totalQuantity performanceNetAssetValue' })
const readItem = reader<Unit.ContributionItem>()({
  texts: 'symbol|contract exchange varietyName direction directionText',
  numbers: `longQuantity shortQuantity quantity quantityRatio marketValue marketValueRatio floatingPnl realizedPnlToday
    profitContribution`,
})

/**
 * Reads from the outside in: the dashboard first, then its two groups, then the items in them. In
 * each object the spread comes first, so the converted parts replace the raw ones, while unlisted
 * fields such as positiveCount survive. Moving a spread to the end would bring the raw parts back.
 */
export function readDashboard(data: unknown): Unit.AssetUnitDashboard {
  const dashboard = readGroup(data)
  const contributions = readGroup(dashboard.profitContributions)
  const distribution = readGroup(dashboard.positionDistribution)
  return {
    ...dashboard,
    assetUnit: readBase(dashboard.assetUnit),
    accountMetrics: readMetrics(dashboard.accountMetrics),
    performance: readPerformance(dashboard.performance),
    activityCounts: readCounts(dashboard.activityCounts),
    profitContributions: {
      ...contributions,
      positiveItems: unwrapItems(contributions.positiveItems).map(readItem),
      negativeItems: unwrapItems(contributions.negativeItems).map(readItem),
    },
    positionDistribution: { ...distribution, items: unwrapItems(distribution.items).map(readItem) },
  }
}

/**
 * Daily points carry a trade date instead of a snapshot time, and it ends up in snapshotTime.
 */
const readCurvePoint = reader<Unit.EquityCurvePoint>()({
  texts: 'snapshotId snapshotTime|tradeDate',
  numbers: 'equity nav occupiedMargin marginRatio positionRatio positionRatioRate',
})

/** A point without equity is dropped: as 0 it would draw a total loss. */
export function readEquityCurve(data: unknown): Unit.EquityCurve {
  // Accepts both { points: [...] } and the bare list. The filter compares with undefined, so a
  // true equity of 0 is kept: of the equities null, "5" and 0, the last two remain.
  const points = unwrapItems(recordOf(data).points ?? data)
    .map(readCurvePoint)
    .filter(({ equity }) => equity !== undefined)
  // Counted after the filter, so it matches the points returned and not those received.
  return { points, count: points.length }
}

/**
 * Without receivedAt the time is put together from date and time. The trim covers missing halves:
 * with only a time of 09:30:00 the result is "09:30:00", and with neither it is "".
 */
export const readQuotes = (data: unknown): Unit.LiveTradingQuote[] =>
  unwrapItems(data).map((row) => ({
    symbol: textOf(row.symbol),
    last: numberOf(row.last),
    receivedAt: textOf(row.receivedAt) || `${textOf(row.date)} ${textOf(row.time)}`.trim(),
  }))

/**
 * The second type argument names the two fields that this reader leaves to readPosition.
 */
const readPositionFields = reader<Activity.UnitPosition, 'direction' | 'positionSide'>()({
  texts: `${CONTRACT} openTime`,
  numbers: `averageOpenPrice previousSettlementPrice quantity currentPrice priceChangeRate floatingPnl positionPnl
    marketValue contractMultiplier activeOrderQuantity`,
})

/**
 * The keys are upper case because the word is upper-cased before the lookup.
 */
const HELD_DIRECTIONS: Record<string, string> = { LONG: 'LONG', BUY: 'LONG', SHORT: 'SHORT', SELL: 'SHORT' }

function readPosition(row: Fields): Activity.UnitPosition {
  // The word is kept as received, since a close has to send it back. For "buy" the position gets
  // direction LONG and positionSide "buy"; a word outside the table appears unchanged in both.
  const positionSide = textOf(row.direction) || textOf(row.positionSide)
  const direction = HELD_DIRECTIONS[positionSide.toUpperCase()] ?? positionSide
  // Both fields must follow the spread, or the row's raw direction would replace the normalised
  // one.
  return { ...readPositionFields(row), direction, positionSide }
}

/**
 * Covers the flat fields only; the lists and the two actions are added by readComparison.
 */
const readComparisonFields = reader<Activity.PositionComparison>()({
  texts: `${CONTRACT} recordId legId signalId direction strategyTargetText executionSource executionStatus pauseReason
    note checkTime`,
  numbers: `strategyTargetQuantity strategySignalQuantity accountNettingTargetNetQuantity accountNettingTargetQuantity
    brokerActualNetQuantity brokerFilledQuantity pendingRepairQuantity unfinishedQuantity`,
})

/**
 * Lists become arrays and actions become records whatever the backend sent, so callers can loop
 * over or spread them without a check. The values inside the actions are not converted, because
 * they must go back unchanged.
 */
const readComparison = (row: Fields): Activity.PositionComparison => ({
  ...readComparisonFields(row),
  signalIds: Array.isArray(row.signalIds) ? row.signalIds.map(textOf) : [],
  failureReasons: unwrapItems(row.failureReasons).map(({ message }) => ({ message: textOf(message) })),
  supplementAction: recordOf(row.supplementAction),
  ignoreAction: recordOf(row.ignoreAction),
})

/**
 * Serves the paging of comparisons, the summary of the positions view and the activity pages; each
 * uses only some of these fields.
 */
const readPaging = reader<Fields>()({ numbers: 'page total totalPages|totalPage comparisonLineCount' })
const readLocation = reader<Fields>()({ texts: 'recordId' })

/**
 * A response without directionItems is itself taken as the list of positions. The comparison
 * history counts as loaded unless the backend sends an explicit false, so a missing flag means
 * loaded.
 */
export function readPositionsView(data: unknown): Activity.UnitPositionsView {
  const view = recordOf(data)
  return {
    directionItems: unwrapItems(view.directionItems ?? data).map(readPosition),
    comparisonItems: unwrapItems(view.comparisonItems).map(readComparison),
    comparisonHistoryLoaded: view.comparisonHistoryLoaded !== false,
    comparisonPagination: readPaging(view.comparisonPagination),
    comparisonLocation: readLocation(view.comparisonLocation),
    summary: readPaging(view.summary),
  }
}

/**
 * The mapped type demands one reader for each kind in ActivityRows, so adding a kind there without
 * a reader here fails to compile.
 */
export const ACTIVITY_READERS: {
  [Kind in keyof Activity.ActivityRows]: (row: unknown) => Activity.ActivityRows[Kind]
} = {
  orders: reader<Activity.AssetUnitOrder>()({
    texts: `${CONTRACT} id brokerOrderId|orderId side offset status statusText statusCode orderStatus priceType
        detailStatus|detailStatusText createdAt`,
    numbers: `limitPrice quantity|orderQuantity|totalQuantity filledQuantity|tradedQuantity|completedQuantity
        cancelledQuantity|canceledQuantity activeQuantity`,
  }),
  trades: reader<Activity.AssetUnitTrade>()({
    texts: `${CONTRACT} id tradeId displayOrderId tradeSourceText tradeSourceType side offset tradeTime`,
    numbers: 'price commission quantity',
  }),
  signals: reader<Activity.TradeSignal>()({
    texts: `${CONTRACT} signalId|groupSignalId legId createdAt instructionText side offset orderMethod
        statusText|displayStatus status failureReason`,
    numbers: `targetPositionChange requestedQuantity completedQuantity internalMatchedQuantity externalFilledQuantity
        remainingQuantity`,
  }),
  logs: reader<Activity.ActivityRows['logs']>()({ texts: 'id time category|level message|eventType' }),
}

/**
 * The flags manualCloseInProgress and canResume are booleans, so they are in neither list.
 */
export const readPausedContract = reader<Activity.PausedContract>()({
  texts: `${CONTRACT} pausedAt`,
  numbers: 'assetUnitId activeOrderQuantity queuedSignalCount',
})

/**
 * Paging and items are both read from the same data. The total is the backend's count over all
 * pages and not the length of items; it falls back to 0, whereas an absent totalPages stays
 * undefined so that callers can tell it is unknown.
 */
export function readActivityPage<Row>(data: unknown, readRow: (row: unknown) => Row): Activity.ActivityPage<Row> {
  const { total, totalPages } = readPaging(data)
  return { items: unwrapItems(data).map(readRow), total: numberOf(total) ?? 0, totalPages: numberOf(totalPages) }
}
