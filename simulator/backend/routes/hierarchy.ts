/*
 * Serves accounts by numeric id together with the capital units that belong to them: overview,
 * capital left to allocate, editing, connecting and deletion. Connect and disconnect hand over to
 * the world and reply without waiting for an outcome, which the client finds in a later overview.
 * That overview row is calculated afresh each time and also answers a sync. Deletion repeats the
 * check offered by the precheck route, because the account may have changed between the two calls.
 */
import type { FastifyInstance } from 'fastify'
import { ok } from '../responses'
import {
  createAccount,
  deleteAccount,
  deleteCheck,
  isSimulated,
  setAccountMode,
  updateAccount,
  type AccountForm,
} from '../world/accounts'
import { connect, disconnect } from '../world/connections'
import { accountFigures } from '../world/money'
import type { Account } from '../world/state'
import { beijingText } from '../world/time'
import { Refusal, type World } from '../world/world'

const BASE = '/api/v1/accountHierarchy/realAccounts'

interface AccountBody extends Omit<AccountForm, 'code' | 'name'> {
  accountCode?: string
  accountName?: string
  /**
   * Its presence turns an update into a change of mode.
   */
  accountMode?: Account['mode']
}

/**
 * accountMode isn't copied into the form, which leaves setAccountMode as the one way in these
 * routes to change it.
 */
const formOf = ({ accountCode, accountName, ...body }: AccountBody): AccountForm => {
  const { password, companyName, productInfo, brokerId, tradeServerUrl, marketServerUrl, authCode } = body
  const access = { password, companyName, productInfo, brokerId, tradeServerUrl, marketServerUrl, authCode }
  return { code: accountCode, name: accountName, ...access }
}

type Path = { Params: { id: string } }

/** The same accounts with their capital units: overview, connection, access mode and deletion. */
export function hierarchyRoutes(service: FastifyInstance, world: World): void {
  const accountOf = ({ params }: { params: { id: string } }) => world.account(Number(params.id))

  service.get(`${BASE}/overview`, async () =>
    ok({ items: world.state.accounts.map((each) => overviewOf(world, each)) }),
  )

  service.get(`${BASE}/allocationOptions`, async () =>
    ok(
      world.state.accounts.map((account) => {
        // Until the first sync the capital is null with a reason, not 0, so that unknown funds
        // aren't mistaken for none left.
        const available = account.connection.syncedAt !== undefined
        return {
          realAccountId: account.id,
          accountCode: account.code,
          accountName: account.name,
          accountMode: account.mode,
          allocationSnapshotAvailable: available,
          remainingAllocatableCapital: available ? accountFigures(world.state, account).availableCash : null,
          allocationUnavailableReason: available ? null : '资金尚未同步，请先连接柜台',
        }
      }),
    ),
  )

  service.post<{ Body: AccountBody }>(BASE, async ({ body }) => {
    const { id } = createAccount(world, formOf(body))
    return ok({ realAccountId: id })
  })

  service.put<Path & { Body: AccountBody }>(`${BASE}/:id`, async (request) => {
    const account = accountOf(request)
    // One request does one or the other: when accountMode is given, the remaining fields of the
    // body are ignored.
    if (request.body.accountMode) setAccountMode(world, account, request.body.accountMode)
    else updateAccount(world, account, formOf(request.body))
    return ok()
  })

  service.put<Path & { Body: { enabled: boolean } }>(`${BASE}/:id/sharedCoordination`, async (request) => {
    // This writes straight to the account record, and the overview reads the flag from there.
    accountOf(request).sharedCoordination = request.body.enabled
    return ok()
  })

  service.post<Path>(`${BASE}/:id/connect`, async (request) => {
    // `accepted` says only that the attempt was handed over. A later failure appears as
    // connectionStatus and connectionError in the overview.
    connect(world, accountOf(request))
    return ok({ accepted: true, connectionError: null })
  })

  service.post<Path>(`${BASE}/:id/disconnect`, async (request) => {
    disconnect(world, accountOf(request))
    return ok()
  })

  service.post<Path>(`${BASE}/:id/sync`, async (request) => ok(overviewOf(world, accountOf(request))))

  service.get<Path>(`${BASE}/:id/deletePrecheck`, async (request) => ok(deleteCheck(world, accountOf(request))))

  service.delete<Path & { Querystring: { confirmPositionWarning?: string } }>(`${BASE}/:id`, async (request) => {
    const account = accountOf(request)
    // Two separate conditions can stop the deletion. A false canDelete is final, whatever the
    // query says; a position warning is lifted only by the exact text 'true'. The check travels
    // with the refusal to carry the grounds for it.
    const check = deleteCheck(world, account)
    const unconfirmed = check.requiresPositionConfirmation && request.query.confirmPositionWarning !== 'true'
    if (!check.canDelete || unconfirmed) throw new Refusal('期货账号不能删除', 1, check)
    deleteAccount(world, account)
    return ok(null, '期货账号已删除')
  })
}

function overviewOf(world: World, account: Account) {
  const { connection } = account
  // Figures are filled in even for an account that has never synced, so read them together with
  // brokerSnapshot.available.
  const figures = accountFigures(world.state, account)
  const units = world.unitsOf(account)
  // Every run state except STOPPED counts as running, so a newly added state would be included
  // here by default.
  const running = units.filter(({ run }) => run !== 'STOPPED')
  return {
    realAccountId: account.id,
    accountCode: account.code,
    accountName: account.name,
    accountMode: account.mode,
    isSimnow: isSimulated(account),
    connectionStatus: connection.state,
    connectionError: connection.error ?? null,
    connectedAt: connection.connectedAt ?? null,
    disconnectedAt: connection.disconnectedAt ?? null,
    assetUnitCount: units.length,
    runningAssetUnitCount: running.length,
    runningAssetUnits: running.map(({ id }) => ({ assetUnitId: id })),
    cliRuntimeStateKnown: !account.runtimeUnknown,
    sharedCoordinationEnabled: account.sharedCoordination,
    dynamicEquity: figures.equity,
    availableCash: figures.availableCash,
    occupiedMargin: figures.margin,
    cumulativeProfit: figures.cumulativeProfit,
    netExposureRatio: figures.netExposureRatio,
    brokerSnapshot: { available: connection.syncedAt !== undefined },
    latestSnapshotTime: connection.syncedAt ? beijingText(connection.syncedAt) : null,
    tradeDate: world.state.day,
  }
}
