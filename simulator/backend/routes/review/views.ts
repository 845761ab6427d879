/*
 * Derives the data behind the performance review: current metrics, profit by contract and by day,
 * stage totals, and a row for each lot. realtimeMetrics starts from the world and an account and
 * builds its own books, so it covers the account and its units. The others work on a book that the
 * caller has chosen, and thus serve an account and a single unit alike. They read the book's own
 * time and day rather than a clock, so the parts of one report agree, and they leave the book's
 * lots unchanged.
 */
import { includesText } from '../../responses'
import { contractFields, instrumentOf } from '../../world/instruments'
import { accountFigures, lotFigures, netProfit, unitFigures } from '../../world/money'
import { accountBook, dailySnapshots, stageResult, statistics, unitBook, type Book } from '../../world/performance'
import { cents, groupBy, lotCommission } from '../../world/positions'
import { seededRandom } from '../../world/prices'
import type { Account } from '../../world/state'
import { DAY_MS, dayStart, dayText, timeText } from '../../world/time'
import type { World } from '../../world/world'

type Field =
  | 'assetUnitId'
  | 'period'
  | 'curveLimit'
  | 'groupBy'
  | 'recentTradingDays'
  | 'symbol'
  | 'keyword'
  | 'status'
  | 'page'
  | 'pageSize'
export type ReviewQuery = Partial<Record<Field, string>>

/**
 * In metrics the statistics are spread first, so the account's own figures after them win if a
 * name occurs in both.
 */
export function realtimeMetrics(world: World, account: Account) {
  const { state } = world
  const { equity, todayProfit, availableCash } = accountFigures(state, account)
  return {
    context: { accountName: account.name, accountCode: account.code },
    metrics: {
      ...statistics(accountBook(state, account, world.now())),
      todayProfit,
      availableCash,
      accountTotalEquity: equity,
    },
    assetUnits: world.unitsOf(account).map((unit) => {
      const workflow = world.workflow(unit.workflowId)
      return {
        assetUnitId: unit.id,
        assetUnitName: unit.name,
        workflowName: workflow.name,
        workflowType: workflow.type,
        source: workflow.type === 'Agent' ? 'AGENT' : 'WORKFLOW',
        todayProfit: unitFigures(state, unit).todayProfit,
        ...statistics(unitBook(state, unit, world.now())),
        runtimeStatus: unit.run,
        tradeMode: unit.tradeMode,
        performanceAvailable: true,
      }
    }),
  }
}

/** The contributions are today's: they add up to today's profit. */
export function chartAnalysis(book: Book, query: ReviewQuery) {
  // Grouping by VARIETY merges all contracts of one variety into one entry; any other value keeps
  // contracts apart.
  const keyOf = (symbol: string) => (query.groupBy === 'VARIETY' ? instrumentOf(symbol).variety : symbol)
  // A lot without closedAt counts as closed at Infinity, so open lots pass along with those closed
  // since the start of the day. Lots closed earlier have no part in today's profit.
  const heldToday = book.lots.filter(({ closedAt = Infinity }) => closedAt >= dayStart(book.state.day))
  const symbolContributions = groupBy(heldToday, ({ symbol }) => keyOf(symbol)).map((lots) => {
    // Lots of a group share their key, so the first one can name it.
    const key = keyOf(lots[0].symbol)
    return { key, label: key, symbol: key, netContribution: lotFigures(book.state, lots).todayProfit }
  })
  return {
    symbolContributions: symbolContributions.sort((one, other) => other.netContribution - one.netContribution),
    dailyProfits: dailySnapshots(book)
      .slice(-Number(query.recentTradingDays ?? 6))
      .map(({ day, profit }) => ({ tradeDate: day, tradeDateLabel: day.slice(5), dailyProfit: profit })),
    contributionPriceTime: timeText(book.now),
  }
}

export function stageSummary(book: Book) {
  const today = dayText(book.now)
  // getDay counts from Sunday as 0, and the shift makes Monday 0. Wednesday gives (3 + 6) % 7 = 2
  // days back, Sunday (0 + 6) % 7 = 6.
  const daysSinceMonday = (new Date(book.now).getDay() + 6) % 7
  // Each stage is given by its first day alone. The month takes the first eight characters of
  // today, which are year and month with their hyphens, and appends 01.
  const stages = [
    ['TODAY', '今日', today],
    ['WEEK', '本周', dayText(book.now - daysSinceMonday * DAY_MS)],
    ['MONTH', '本月', `${today.slice(0, 8)}01`],
  ]
  return {
    periods: stages.map(([periodType, label, firstDay]) => ({
      periodType,
      label,
      ...stageResult(book, dayStart(firstDay)),
    })),
  }
}

/**
 * Rounds down and shows at most two units. 125 minutes give 2 hours 5 minutes; 1500 minutes give 1
 * day 1 hour, and from a day upwards the minutes are dropped.
 */
function durationText(milliseconds: number): string {
  const minutes = Math.floor(milliseconds / 60_000)
  const hours = Math.floor(minutes / 60)
  if (hours >= 24) return `${Math.floor(hours / 24)} 天 ${hours % 24} 小时`
  return hours > 0 ? `${hours} 小时 ${minutes % 60} 分` : `${minutes} 分`
}

/** One row per lot, the latest activity first. */
export function tradeReviews({ state, lots, now }: Book, { symbol, keyword, status = 'ALL' }: ReviewQuery) {
  // toSorted works on a copy, so the lots of the book keep their order. A lot counts by its
  // closing time, or by its opening time while it is still held. reviewSequence runs backwards: of
  // 5 lots the latest gets 5 and the oldest 1.
  const rows = lots
    .toSorted((one, other) => (other.closedAt ?? other.openedAt) - (one.closedAt ?? one.openedAt))
    .map((lot, index) => {
      const contract = contractFields(lot.symbol)
      const netPnl = cents(netProfit(state, lot))
      // Adds the commission back to the net result: a net 95 with a commission of 5 gives a gross
      // 100. The gross goes out as floating or as realized profit, depending on whether the lot is
      // held, and the other field is null.
      const grossPnl = cents(netPnl + lotCommission(lot))
      const holding = lot.closedAt === undefined
      return {
        tradeReviewId: lot.id,
        reviewSequence: lots.length - index,
        assetUnitId: lot.unitId,
        assetUnitName: state.units.find(({ id }) => id === lot.unitId)?.name ?? '账户直接交易',
        assetUnitCode: lot.unitId && `AU-${lot.unitId}`,
        ...contract,
        symbolLabel: `${contract.varietyName} ${lot.symbol}`,
        direction: lot.direction,
        quantity: lot.quantity,
        openTime: timeText(lot.openedAt),
        openPrice: lot.openPrice,
        closeTime: lot.closedAt ? timeText(lot.closedAt) : null,
        closePrice: lot.closePrice ?? null,
        status: holding ? 'HOLDING' : 'CLOSED',
        netPnl,
        singleTradePnl: netPnl,
        singleTradePnlSuffix: holding ? '（浮）' : '',
        floatingPnl: holding ? grossPnl : null,
        realizedPnl: holding ? null : grossPnl,
        holdingDuration: durationText((lot.closedAt ?? now) - lot.openedAt),
        commission: cents(lotCommission(lot)),
        slippageTicks: Math.floor(seededRandom(lot.id, 0) * 4) / 2,
      }
    })
  // Filtering comes after numbering, so a lot keeps its reviewSequence whatever the filter. All
  // three conditions must hold, and the default status ALL admits held and closed lots.
  return rows.filter(
    (row) =>
      (status === 'ALL' || row.status === status) &&
      includesText([row.symbol], symbol) &&
      includesText([row.symbolLabel, row.assetUnitName], keyword),
  )
}
