/*
 * Serves the accounting views of one account and the two actions that move its reconciliation
 * issues on. The routes resolve the account and wrap the result; each view computes its figures
 * from the world state on every request. The partition and product views both build on the
 * per-unit ledgers. The broker view keeps no second set of books: it derives the broker's side
 * from the account's own figures plus the unbooked quantities attached to issues that are still
 * open. Resolving an issue therefore also changes the next reconciliation.
 */
import type { FastifyInstance } from 'fastify'
import { ok, type IdRoute } from '../responses'
import { contractFields } from '../world/instruments'
import { accountFigures, ratio, unitFigures } from '../world/money'
import { accountLots, cents, groupBy, heldQuantity, marginFor, sumOf } from '../world/positions'
import type { Account, Unit } from '../world/state'
import { timeText } from '../world/time'
import { found, Refusal, type World } from '../world/world'

const BASE = '/api/v1/accountingViews/realAccounts/:id'

type IssueRoute = { Params: { id: string; issueId: string }; Body: { remark?: string; note?: string } }

/** An account's internal ledger, its products and its reconciliation with the broker. */
export function accountingRoutes(service: FastifyInstance, world: World): void {
  // The keys become the last part of the URL, so renaming one of these functions also renames its
  // route. The live variant can share the same function because nothing is cached between
  // requests.
  const views = {
    partitionOverview,
    productOverview,
    brokerReconciliation,
    'brokerReconciliation/live': brokerReconciliation,
  }
  for (const [path, view] of Object.entries(views))
    service.get<IdRoute>(`${BASE}/${path}`, async ({ params }) => ok(view(world, world.account(Number(params.id)))))

  // An acknowledged issue still counts as open in the reconciliation; only RESOLVED takes it and
  // its unbooked quantities out.
  for (const [action, status] of [
    ['verify', 'ACKNOWLEDGED'],
    ['resolve', 'RESOLVED'],
  ] as const)
    service.post<IssueRoute>(`${BASE}/reconciliationIssues/:issueId/${action}`, async ({ params, body }) => {
      // Narrowing to the account first makes an issue id that belongs to another account end as
      // not found.
      const issues = world.state.issues.filter(({ accountId }) => accountId === Number(params.id))
      const issue = found(
        issues.find(({ id }) => id === Number(params.issueId)),
        '对账异常不存在',
      )
      // RESOLVED is final for both actions, while an acknowledged issue can be verified again or
      // resolved.
      if (issue.status === 'RESOLVED') throw new Refusal('该异常已关闭')
      // With neither a remark nor a note the earlier note stays. An empty string counts as given,
      // because ?? passes over only null and undefined.
      Object.assign(issue, { status, note: body.remark ?? body.note ?? issue.note })
      return ok()
    })
}

const ledgersOf = (world: World, account: Account) =>
  world.unitsOf(account).map((unit) => ({ unit, ...unitFigures(world.state, unit) }))

function partitionOverview(world: World, account: Account) {
  // The summary reports this ratio without its sign, so -0.4 and 0.4 look the same there.
  const { internalEquity, netExposureRatio } = accountFigures(world.state, account)
  const ledgers = ledgersOf(world, account)
  const availableCash = sumOf(ledgers, (ledger) => ledger.availableCash)
  return {
    summary: {
      assetUnitCount: ledgers.length,
      internalEquity,
      unitReservedCash: availableCash,
      availableCash,
      reserveBalance: account.cash,
      occupiedMargin: sumOf(ledgers, ({ margin }) => margin),
      netExposureRatio: Math.abs(netExposureRatio),
    },
    assetUnits: ledgers.map((ledger) => ({
      assetUnitId: ledger.unit.id,
      assetUnitName: ledger.unit.name,
      equity: ledger.equity,
      availableCash: ledger.availableCash,
      occupiedMargin: ledger.margin,
      positionProfit: ledger.positionProfit,
      closeProfit: ledger.closeProfit,
      cumulativeProfit: ledger.cumulativeProfit,
      netAssetValue: ledger.netAssetValue,
    })),
  }
}

/** Units are grouped into products by the kind of their strategy. */
function productOverview(world: World, account: Account) {
  // Ids are built from the account id so that they stay the same between requests and differ
  // between accounts: account 7 gets 71 and 72. Any workflow type other than the one tested falls
  // into the second product.
  const productOf = (unit: Unit) =>
    world.workflow(unit.workflowId).type === '工作流'
      ? { productId: account.id * 10 + 1, productName: '规则策略组合' }
      : { productId: account.id * 10 + 2, productName: '因子与智能体组合' }
  const products = groupBy(ledgersOf(world, account), ({ unit }) => productOf(unit).productName).map((ledgers) => {
    const equity = sumOf(ledgers, (ledger) => ledger.equity)
    // The daily return divides by equity before today's profit: with equity 102,000 and a profit
    // of 2,000 it is 2,000 / 100,000 = 0.02.
    const todayProfit = sumOf(ledgers, (ledger) => ledger.todayProfit)
    // Net value per share over the whole group: equity 1,050,000 on 1,000,000 shares gives 1.05
    // and a cumulative return of 0.05. A ratio of 0 is replaced by 1, so such a product shows no
    // gain or loss instead of -100%.
    const productNav =
      ratio(
        equity,
        sumOf(ledgers, ({ shares }) => shares),
      ) || 1
    return {
      ...productOf(ledgers[0].unit),
      equity,
      productNav,
      dailyReturn: ratio(todayProfit, equity - todayProfit),
      cumulativeReturn: productNav - 1,
      assetUnitCount: ledgers.length,
      strategyCount: new Set(ledgers.map(({ unit }) => unit.workflowId)).size,
      assetUnits: ledgers.map(({ unit, cumulativeProfit }) => ({
        assetUnitId: unit.id,
        assetUnitName: unit.name,
        profit: cumulativeProfit,
      })),
    }
  })
  return { products }
}

function brokerReconciliation({ state }: World, account: Account) {
  const { syncedAt } = account.connection
  const issues = state.issues.filter(({ accountId }) => accountId === account.id)
  const open = issues.filter(({ status }) => status !== 'RESOLVED')
  // Issues without unbooked positions add nothing here, but they still count in openIssueCount.
  const unbooked = open.flatMap((issue) => issue.unbooked ?? [])
  const { equity, margin, positionProfit, positions } = accountFigures(state, account)
  // The broker is taken to hold the unbooked positions as well, so their margin at current prices
  // comes on top of the system's.
  const brokerMargin = cents(margin + sumOf(unbooked, (size) => marginFor(size, state.prices[size.symbol])))
  const quantity = sumOf(positions, (position) => position.quantity)
  // Leaving out brokerValue makes both sides equal, for metrics that unbooked positions don't
  // alter. The difference is system minus broker, hence negative when the broker has more; it is
  // rounded to six decimals, whereas matched compares the unrounded values.
  const metric = (key: string, label: string, unit: string, systemValue: number, brokerValue = systemValue) => ({
    metric: key,
    label,
    unit,
    systemValue,
    brokerValue,
    difference: Number((systemValue - brokerValue).toFixed(6)),
    matched: systemValue === brokerValue,
  })
  // Before the first sync there is nothing to compare. The list stays empty, and the summary then
  // reports matched as false with zero mismatches, because it also asks for at least one metric.
  const metrics =
    syncedAt === undefined
      ? []
      : [
          metric('equity', '动态权益', 'CNY', equity),
          metric('availableCash', '可用资金', 'CNY', cents(equity - margin), cents(equity - brokerMargin)),
          metric('occupiedMargin', '占用保证金', 'CNY', margin, brokerMargin),
          metric('positionProfit', '持仓盈亏', 'CNY', positionProfit),
          metric('marginRatio', '风险度', 'RATIO', ratio(margin, equity), ratio(brokerMargin, equity)),
          metric('quantity', '持仓手数', 'LOT', quantity, quantity + sumOf(unbooked, (size) => size.quantity)),
        ]
  const mismatchedMetricCount = metrics.filter(({ matched }) => !matched).length
  const lots = accountLots(state, account)
  return {
    context: {
      brokerSnapshotAvailable: syncedAt !== undefined,
      brokerSnapshotTime: syncedAt ? timeText(syncedAt) : null,
    },
    summary: {
      matched: metrics.length > 0 && mismatchedMetricCount === 0,
      mismatchedMetricCount,
      openIssueCount: open.length,
    },
    metrics,
    positionDifferences: unbooked.map(({ symbol, quantity: extra }) => {
      // Unbooked quantity is added to the long side only: 2 long in the system and 1 extra give 3
      // at the broker and a longDifference of -1.
      const [long, short] = [heldQuantity(lots, symbol, 'LONG'), heldQuantity(lots, symbol, 'SHORT')]
      const broker = { brokerLongQty: long + extra, brokerShortQty: short }
      return {
        ...contractFields(symbol),
        systemLongQty: long,
        systemShortQty: short,
        ...broker,
        longDifference: -extra,
        shortDifference: 0,
      }
    }),
    issues: issues.map(({ id, type, status, note, observedAt }) => ({
      issueId: id,
      issueType: type,
      scopeType: 'REAL_ACCOUNT',
      scopeId: account.code,
      status,
      note,
      lastObservedAt: timeText(observedAt),
    })),
  }
}
