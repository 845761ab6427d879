import { numberOf, textOf, unwrapItems, type Fields } from './fields'

/** How an account is traded: by the strategies of its capital units, or directly through the CLI. */
export type AccountMode = 'PARTITIONED' | 'DIRECT_CLI'
type ConnectionStatus = 'CONNECTED' | 'CONNECTING' | 'SYNCING' | 'DISCONNECTED' | 'FAILED'

/** A futures account of the account hierarchy. Missing values are undefined or "". */
export interface RealAccount {
  realAccountId: number
  /** The trading account number at the broker. */
  accountCode: string
  accountName: string
  accountMode: AccountMode
  isSimnow: boolean
  connectionStatus: ConnectionStatus
  connectionError: string
  connectedAt: string
  disconnectedAt: string
  assetUnitCount: number
  runningAssetUnitCount: number
  runningAssetUnitIds: number[]
  /** The backend knows whether capital units run. */
  cliRuntimeStateKnown: boolean
  /** Opposite orders of the capital units are netted. */
  sharedCoordinationEnabled: boolean
  dynamicEquity?: number
  /** Cash not allocated to capital units; for a CLI account, the broker's available cash. */
  availableCash?: number
  occupiedMargin?: number
  cumulativeProfit?: number
  netExposureRatio?: number
  /** A snapshot of the broker's funds has been kept. */
  hasBrokerSnapshot: boolean
  latestSnapshotTime: string
  tradeDate: string
}

/** Reads an account under any of the names that backend versions give its fields. */
export function readRealAccount(record: Fields): RealAccount {
  const first = (...names: string[]) => names.map((name) => record[name]).find((value) => value != null)
  const text = (...names: string[]) => textOf(first(...names)).trim()
  const number = (...names: string[]) => numberOf(first(...names))
  const flag = (...names: string[]) => ['true', '1'].includes(String(first(...names)))
  const flagged =
    (flag('syncing') && 'SYNCING') ||
    (flag('connecting') && 'CONNECTING') ||
    (flag('connected', 'isConnected') && 'CONNECTED')
  const running = unwrapItems(first('runningAssetUnits', 'running_asset_units'))

  return {
    realAccountId: Number(first('realAccountId', 'id')),
    accountCode: text('accountCode', 'accountId'),
    accountName: text('accountName', 'name'),
    accountMode: text('accountMode', 'account_mode').toUpperCase() === 'DIRECT_CLI' ? 'DIRECT_CLI' : 'PARTITIONED',
    isSimnow: record.isSimnow === true,
    connectionStatus: (text('connectionStatus').toUpperCase() || flagged || 'DISCONNECTED') as ConnectionStatus,
    connectionError: text('connectionError'),
    connectedAt: text('connectedAt'),
    disconnectedAt: text('disconnectedAt'),
    assetUnitCount: number('assetUnitCount') ?? 0,
    runningAssetUnitCount: number('runningAssetUnitCount', 'running_asset_unit_count') ?? 0,
    runningAssetUnitIds: running.map((unit) => Number(unit.assetUnitId ?? unit.asset_unit_id)).filter(Boolean),
    cliRuntimeStateKnown: first('cliRuntimeStateKnown', 'cli_runtime_state_known') === true,
    sharedCoordinationEnabled: record.sharedCoordinationEnabled === true,
    dynamicEquity: number('dynamicEquity'),
    availableCash: number('availableCash', 'availableFunds', 'available'),
    occupiedMargin: number('occupiedMargin'),
    cumulativeProfit: number('cumulativeProfit', 'totalProfit', 'closeProfit'),
    netExposureRatio: number('netExposureRatio'),
    hasBrokerSnapshot: (record.brokerSnapshot as { available?: unknown } | null | undefined)?.available === true,
    latestSnapshotTime: text('latestSnapshotTime'),
    tradeDate: text('tradeDate', 'dataDate'),
  }
}

/** An account without an id is dropped: no request could name it. */
const hasId = ({ realAccountId }: { realAccountId: number }) => Number.isFinite(realAccountId)

export const readRealAccounts = (data: unknown) => unwrapItems(data).map(readRealAccount).filter(hasId)

/** An account on which a capital unit can be created. */
export interface AllocationOption extends RealAccount {
  allocationSnapshotAvailable: boolean
  /** Undefined when the backend has no figure; never negative. */
  remainingAllocatableCapital?: number
  allocationUnavailableReason: string
}

function readAllocationOption(record: Fields): AllocationOption {
  const remaining = numberOf(record.remainingAllocatableCapital)
  return {
    ...readRealAccount(record),
    allocationSnapshotAvailable: record.allocationSnapshotAvailable === true,
    remainingAllocatableCapital: remaining === undefined ? undefined : Math.max(0, remaining),
    allocationUnavailableReason: textOf(record.allocationUnavailableReason),
  }
}

export const readAllocationOptions = (data: unknown) => unwrapItems(data).map(readAllocationOption).filter(hasId)
