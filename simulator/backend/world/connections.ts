/*
 * Runs the login of an account as a small state machine on its connection. connect sets
 * CONNECTING, and repeated calls of advanceConnections lead through SYNCING to CONNECTED, or to
 * FAILED when loginRefusal gives a reason. The time in `since` starts each wait, so a full login
 * takes at least two seconds. The field syncedAt survives reconnecting and tells a first login
 * from a later one.
 */
import type { Account, BrokerLogin } from './state'
import { timeText } from './time'
import { Refusal, type World } from './world'

const LOGIN_MS = 1000
const SYNC_MS = 1000
const FIRST_FUNDS = 1_000_000

interface LoginRefusal {
  reason: string
  unreachable?: boolean
}

/** Why the broker refuses a login; undefined when it accepts it. */
export function loginRefusal(login: BrokerLogin): LoginRefusal | undefined {
  const fronts = [login.tradeServerUrl, login.marketServerUrl]
  // Needs scheme, host and port, so an empty address or one without a port counts as unreachable.
  // The checks run in order and the first failure is the one reported.
  if (fronts.some((front) => !/^\w+:\/\/[^:/]+:\d+$/.test(front)))
    return { reason: '交易前置无法连接，请检查交易地址和行情地址', unreachable: true }
  if (login.authCode && login.authCode.length < 8) return { reason: '客户端认证失败，请检查 AppID 和认证码' }
  if (login.password.length < 6) return { reason: 'CTP：不合法的登录，请检查账号和密码' }
  return undefined
}

export function connect(world: World, account: Account): void {
  if (['CONNECTED', 'CONNECTING', 'SYNCING'].includes(account.connection.state)) return
  // Carried over because finishSync would otherwise take the account for a new one and reset its
  // cash. The old error is dropped.
  const { syncedAt, prices, disconnectedAt } = account.connection
  account.connection = { state: 'CONNECTING', since: world.now(), syncedAt, prices, disconnectedAt }
  world.log(`account:${account.id}`, '开始连接交易前置和行情前置')
}

export function disconnect(world: World, account: Account): void {
  if (account.connection.state === 'DISCONNECTED') return
  const now = world.now()
  // Prices are copied at the moment of leaving, so later changes to the world's prices do not
  // reach them. A set already frozen is kept when a login is broken off halfway.
  account.connection = {
    state: 'DISCONNECTED',
    since: now,
    disconnectedAt: timeText(now),
    syncedAt: account.connection.syncedAt,
    prices: account.connection.prices ?? { ...world.state.prices },
  }
  world.log(`account:${account.id}`, '已断开柜台连接', 2)
}

/** Moves each connection to its next state when that is due. */
export function advanceConnections(world: World): void {
  const now = world.now()
  for (const account of world.state.accounts) {
    const { connection } = account
    const age = now - connection.since
    if (connection.state === 'CONNECTING' && age >= LOGIN_MS) finishLogin(world, account)
    else if (connection.state === 'SYNCING' && age >= SYNC_MS) finishSync(world, account)
    else if (connection.state === 'CONNECTED') connection.syncedAt = now
  }
}

function finishLogin(world: World, account: Account): void {
  const { connection } = account
  const refusal = loginRefusal(account)
  // Restarts the clock, so that the sync waits its own second after the login.
  connection.since = world.now()
  connection.state = refusal ? 'FAILED' : 'SYNCING'
  connection.error = refusal?.reason
  connection.unreachable = refusal?.unreachable
  if (refusal) world.log(`account:${account.id}`, `连接失败：${refusal.reason}`, 4)
  else world.log(`account:${account.id}`, '登录成功，正在同步资金和持仓')
}

function finishSync(world: World, account: Account): void {
  const now = world.now()
  // Just the first sync pays in the starting funds; later ones leave the cash alone.
  if (!account.connection.syncedAt) account.cash = FIRST_FUNDS
  account.connection = { state: 'CONNECTED', since: now, connectedAt: timeText(now), syncedAt: now }
  world.log(`account:${account.id}`, '柜台连接正常，资金和持仓已同步')
}

export function requireConnected(account: Account): void {
  if (account.connection.state !== 'CONNECTED')
    throw new Refusal(`期货账号 ${account.code} 未连接，请先连接账号后再启动`)
}
