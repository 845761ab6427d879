/*
 * Creates, edits, checks and removes futures accounts in the world state, and settles a unit's
 * money into its account when the unit goes. The functions change the passed account and the state
 * directly, and bad input is turned down with a Refusal before anything has changed. deleteCheck
 * merely reports, and deleteAccount acts without consulting it, so a caller needs the check first.
 * Both removals go through removeRecords, which covers the lists named in OWNED_LISTS.
 */
import { BROKERS } from './brokers'
import { unitFigures } from './money'
import { cents } from './positions'
import { DEFAULT_THRESHOLDS } from './risk'
import type { Account, Unit, WorldState } from './state'
import { Refusal, type World } from './world'

/** The account form's fields, shared by both account APIs. */
export interface AccountForm {
  code?: string
  name?: string
  password?: string
  companyName?: string
  productInfo?: string
  brokerId?: string
  tradeServerUrl?: string
  marketServerUrl?: string
  authCode?: string
}

/**
 * Decided by the product text, not by the broker id: editing productInfo changes the answer. The
 * text is the default of the broker entry with id 9999.
 */
export const isSimulated = (account: Account) => account.productInfo === 'simnow_client_test'

export function createAccount(world: World, form: AccountForm): Account {
  const { accounts } = world.state
  const code = form.code?.trim()
  if (!code || !form.password || !form.brokerId) throw new Refusal('请填写交易账号、密码和期货公司')
  // Compared after trimming, so a code typed with spaces around it still counts as a duplicate.
  if (accounts.some((account) => account.code === code)) throw new Refusal(`期货账号 ${code} 已存在`)
  // The id is one above the highest in use: ids 1, 2 and 5 give 6, and an empty list gives 1.
  // Missing addresses are stored as empty text and make loginRefusal turn the login down later.
  const account: Account = {
    id: Math.max(0, ...accounts.map(({ id }) => id)) + 1,
    code,
    name: form.name || code,
    password: form.password,
    companyName: form.companyName ?? '',
    productInfo: form.productInfo ?? '',
    brokerId: form.brokerId,
    tradeServerUrl: form.tradeServerUrl ?? '',
    marketServerUrl: form.marketServerUrl ?? '',
    authCode: form.authCode,
    mode: 'PARTITIONED',
    connection: { state: 'DISCONNECTED', since: world.now() },
    sharedCoordination: false,
    cash: 0,
    formerProfit: 0,
    thresholds: { ...DEFAULT_THRESHOLDS },
  }
  accounts.push(account)
  world.log(`account:${account.id}`, '期货账号已创建')
  return account
}

/**
 * The code is taken out of the form, so an edit cannot change it. Fields left undefined keep their
 * old value, while an empty string overwrites it.
 */
export function updateAccount(world: World, account: Account, { code: _code, ...form }: AccountForm): void {
  const given = Object.entries(form).filter(([, value]) => value !== undefined)
  Object.assign(account, Object.fromEntries(given))
  // A listed broker supplies the authentication code itself.
  if (BROKERS.some(({ brokerId }) => brokerId === account.brokerId)) account.authCode = undefined
  world.log(`account:${account.id}`, '期货账号信息已修改')
}

export function setAccountMode(world: World, account: Account, mode: Account['mode']): void {
  if (mode !== 'PARTITIONED' && mode !== 'DIRECT_CLI') throw new Refusal('不支持的交易接入模式')
  // Only the switch to DIRECT_CLI needs stopped units; the way back has no such condition.
  if (mode === 'DIRECT_CLI' && world.unitsOf(account).some(({ run }) => run !== 'STOPPED'))
    throw new Refusal('该账号下仍有运行中的资金单元，请先停止')
  account.mode = mode
  world.log(`account:${account.id}`, `交易接入已切换为${mode === 'DIRECT_CLI' ? '实盘客户端 CLI' : '资金单元'}模式`)
}

/**
 * Units block the deletion, positions ask for confirmation, and a live connection is just a
 * notice. Two units and three positions give canDelete false and requiresPositionConfirmation
 * true.
 */
export function deleteCheck(world: World, account: Account) {
  const units = world.unitsOf(account).length
  const positions = world.positionsOf(account).length
  const blockers = units ? [{ message: `该期货账号仍有 ${units} 个资金单元，请先删除资金单元` }] : []
  const warnings = positions ? [{ message: `该账号仍有 ${positions} 个合约持仓，删除账号不会平仓` }] : []
  const checks = account.connection.state === 'CONNECTED' ? [{ message: '账号已连接，删除时会断开柜台' }] : []
  return { canDelete: units === 0, requiresPositionConfirmation: positions > 0, blockers, warnings, checks }
}

/** The lists whose records belong to an account, a unit or both. */
const OWNED_LISTS = [
  'lots',
  'orders',
  'trades',
  'signalLegs',
  'tradeGroups',
  'differences',
  'hedges',
  'monitorItems',
  'riskEvents',
  'issues',
  'chats',
] as const

type Owned = { accountId?: number; unitId?: number; unitIds?: number[] }

function removeRecords(state: WorldState, matches: (record: Owned) => boolean): void {
  for (const key of OWNED_LISTS)
    Object.assign(state, { [key]: (state[key] as Owned[]).filter((each) => !matches(each)) })
}

export function deleteAccount(world: World, account: Account): void {
  const { state } = world
  state.accounts = state.accounts.filter((other) => other !== account)
  removeRecords(state, ({ accountId }) => accountId === account.id)
  // The highest id is given out again after its account is gone, so a log left here would show up
  // under the next account.
  state.logs = state.logs.filter(({ subject }) => subject !== `account:${account.id}`)
}

/** A removed unit's money goes back to its account; its positions are closed at the present price. */
export function removeUnit(world: World, unit: Unit): void {
  const { state } = world
  const account = world.account(unit.accountId)
  // Worked out first, because unitFigures reads the state from which the unit and its records are
  // removed below.
  const { equity, cumulativeProfit } = unitFigures(state, unit)
  account.cash = cents(account.cash + equity)
  account.formerProfit = cents(account.formerProfit + cumulativeProfit)
  state.units = state.units.filter((other) => other !== unit)
  // A record that names several units goes as soon as one of them is removed.
  removeRecords(state, ({ unitId, unitIds = [] }) => unitId === unit.id || unitIds.includes(unit.id))
  state.logs = state.logs.filter(({ subject }) => subject !== `strategy:${unit.strategyId}`)
}
