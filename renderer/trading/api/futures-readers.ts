/*
 * Turns the loosely typed `data` of a response into the records that the pages use; `readData`
 * applies these functions. Rows that a command may have to name pass through `keyedRows`, then
 * `withTexts` makes the listed fields strings. Fields that are not listed keep whatever the
 * backend sent, so their declared types are not checked here.
 */
import { isRecord } from '@/renderer/utils/values'
import { recordOf, textOf, unwrapItems, withLists, withTexts } from './fields'
import type {
  AccountDetail,
  AccountOption,
  Broker,
  FutureAccount,
  LogLine,
  ProductStrategy,
  TradeGroup,
  TradeGroupOrder,
  Workflow,
} from './futures-records'

// Normalise the lists and records of accounts and live strategies. A row without its key is dropped, because no
// command could name it.

const keyedRows = (data: unknown, key: string) => unwrapItems(data).filter((row) => textOf(row[key]))

export const readFutureAccounts = (data: unknown) =>
  keyedRows(data, 'accountId').map((row) => withTexts<FutureAccount>(row, 'accountId', 'accountName', 'brokerId'))

export const readAccountOptions = (data: unknown) =>
  keyedRows(data, 'accountId').map((row) => withTexts<AccountOption>(row, 'accountId', 'accountName'))

/**
 * Undefined tells the caller that there is no account; an empty record would look like one with
 * blank fields.
 */
export const readAccountDetail = (data: unknown) =>
  isRecord(data) ? withTexts<AccountDetail>(data, 'accountId', 'password', 'accountName', 'brokerId') : undefined

/**
 * `id` is not listed, so it keeps the type it was sent with, as `StrategyId` requires.
 */
const readStrategy = (row: unknown) =>
  withTexts<ProductStrategy>(row, 'name', 'accountName', 'strategyName', 'workflowType', 'workflowLiveTradingId')

export const readStrategies = (data: unknown) => keyedRows(data, 'id').map(readStrategy)

export const readStrategyDetail = (data: unknown) => (isRecord(data) ? readStrategy(data) : undefined)

const readLogLines = (data: unknown) =>
  unwrapItems(data).map((line) => withTexts<LogLine>(line, 'message', 'createdAt'))

export const readAccountLog = (data: unknown) => ({ items: readLogLines(recordOf(data).items ?? data) })

/**
 * `unwrapItems` does not know the name `logs`, so it is taken out first. When it is null or
 * missing, `data` itself is tried as the list.
 */
export const readStrategyLog = (data: unknown) => ({ logs: readLogLines(recordOf(data).logs ?? data) })

/**
 * `orders` becomes [] when it is no list, and `tradeGroupId` stays as received for the path of the
 * decision.
 */
export const readTradeGroups = (data: unknown) =>
  keyedRows(data, 'tradeGroupId').map((row) => ({
    ...recordOf<TradeGroup>(row),
    orders: unwrapItems(row.orders).map((order) => withTexts<TradeGroupOrder>(order, 'symbol', 'action')),
  }))

export const readWorkflows = (data: unknown) =>
  keyedRows(data, 'id').map((row) => withTexts<Workflow>(row, 'name', 'workflowType'))

export const readBrokers = (data: unknown) =>
  keyedRows(data, 'brokerCode').map((row) =>
    withTexts<Broker>(withLists<Broker>(row, 'servers'), 'companyName', 'brokerId'),
  )
