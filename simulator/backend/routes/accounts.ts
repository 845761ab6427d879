/*
 * Serves futures accounts addressed by their trading account number: listing with figures and
 * recent logs, editing, deleting, a trial login, and starting or stopping the connection. Request
 * bodies say accountId and accountName, which are converted to the code and name that the world
 * functions take. Starting sets off the connections and holds the reply until they settle, while
 * stopping just hands the accounts on. The connection state on each account is what ties these
 * calls to the status in the list.
 */
import type { FastifyInstance } from 'fastify'
import { ok, paged, waitUntil } from '../responses'
import { createAccount, deleteAccount, updateAccount, type AccountForm } from '../world/accounts'
import { BROKERS } from '../world/brokers'
import { connect, loginRefusal, disconnect } from '../world/connections'
import { accountFigures } from '../world/money'
import type { Account, BrokerLogin } from '../world/state'
import { Refusal, type World } from '../world/world'

/**
 * accountId here is the account's `code`, not the numeric id that the world also keeps.
 */
interface AccountBody extends Omit<AccountForm, 'code' | 'name'> {
  accountId?: string
  accountName?: string
}

/**
 * Access fields are picked by name, so that other body fields, such as the `id` of an update,
 * don't end up in the form.
 */
const formOf = ({ accountId, accountName, ...body }: AccountBody): AccountForm => {
  const { password, companyName, productInfo, brokerId, tradeServerUrl, marketServerUrl, authCode } = body
  const access = { password, companyName, productInfo, brokerId, tradeServerUrl, marketServerUrl, authCode }
  return { code: accountId, name: accountName, ...access }
}

function statusOf({ connection }: Account): number {
  // FAILED has to be handled first, as the table below has no entry for it. An unreachable server
  // gives 3, any other failure -1.
  if (connection.state === 'FAILED') return connection.unreachable ? 3 : -1
  return { CONNECTED: 1, CONNECTING: 2, SYNCING: 2, DISCONNECTED: 0 }[connection.state]
}

/** Futures accounts by their trading account number. */
export function accountRoutes(service: FastifyInstance, world: World): void {
  // Without a limit, slice(0, undefined) returns the whole log; the account list asks for 5 lines,
  // the log route takes them all and pages them.
  const logLines = (account: Account, limit?: number) =>
    world
      .logsOf(`account:${account.id}`)
      .slice(0, limit)
      .map(({ id, time, level, message, html }) => {
        const contentType = html ? 1 : 0
        return { id, createdAt: time, level, accountName: account.name, relationId: account.code, message, contentType }
      })

  service.get('/api/v1/brokers/list', async () => ok(BROKERS))

  service.get('/api/v1/accounts/getVelkoAccountList', async () =>
    ok(
      world.state.accounts.map((account) => {
        const { equity, cumulativeProfit, availableCash, margin } = accountFigures(world.state, account)
        return {
          accountId: account.code,
          accountName: account.name,
          status: statusOf(account),
          brokerId: account.brokerId,
          totalValue: equity,
          addProfit: cumulativeProfit,
          availableFunds: availableCash,
          margin,
          logs: logLines(account, 5),
        }
      }),
    ),
  )

  service.get('/api/v1/accounts/getVelkoAccountListByUser', async () =>
    ok(world.state.accounts.map(({ code, name }) => ({ accountId: code, accountName: name }))),
  )

  service.get<{ Querystring: { accountId: string } }>('/api/v1/accounts/getAccountDetail', async ({ query }) => {
    const { id, code, name, password, companyName, productInfo, brokerId, ...rest } = world.accountByCode(
      query.accountId,
    )
    // The empty default keeps authCode in the reply, since JSON drops fields that are undefined.
    const { tradeServerUrl, marketServerUrl, authCode = '' } = rest
    const access = { password, companyName, productInfo, brokerId, tradeServerUrl, marketServerUrl, authCode }
    return ok({ id, accountId: code, accountName: name, ...access })
  })

  service.get<{ Querystring: { accountId: string; page?: string; pageSize?: string } }>(
    '/api/v1/accounts/getAccountLogs',
    async ({ query }) => {
      const lines = logLines(world.accountByCode(query.accountId))
      return ok(paged(lines, query))
    },
  )

  service.post<{ Body: AccountBody }>('/api/v1/accounts/createFutureAccount', async ({ body }) => {
    createAccount(world, formOf(body))
    return ok()
  })

  service.put<{ Body: AccountBody & { id?: number } }>('/api/v1/accounts/updateAccount', async ({ body }) => {
    // An `id` in the body wins over accountId, which allows an edit to change the trading account
    // number: the id finds the record and accountId carries the new value. Without an id,
    // accountId has to be the current number.
    updateAccount(world, body.id ? world.account(body.id) : world.accountByCode(body.accountId), formOf(body))
    return ok()
  })

  service.post<{ Body: AccountBody }>('/api/v1/accounts/testCTPConnection', async ({ body }) => {
    await new Promise((resolve) => setTimeout(resolve, 1200))
    // Only the submitted form is judged, so no stored account is needed. A rejected login is still
    // an ordinary reply, with success false and the reason as its message, not a thrown Refusal.
    const refusal = loginRefusal(formOf(body) as BrokerLogin)
    return ok({ success: !refusal }, refusal?.reason ?? '连接成功')
  })

  service.delete<{ Body: { accountId: string } }>('/api/v1/accounts/deleteAccount', async ({ body }) => {
    const account = world.accountByCode(body.accountId)
    // Units refer to their account, so it can go only after they have been deleted.
    if (world.unitsOf(account).length > 0) throw new Refusal('该账号已绑定实盘，请先删除实盘')
    deleteAccount(world, account)
    return ok()
  })

  // A missing or empty code selects all accounts. That result is the world's own array, so callers
  // must not reorder or change it.
  const selectedAccounts = (code: string | undefined) => (code ? [world.accountByCode(code)] : world.state.accounts)

  service.post<{ Body: { accountId?: string } }>('/api/v1/accounts/startAccountMonitor', async ({ body }) => {
    const accounts = selectedAccounts(body.accountId)
    // All connections are started before the wait, so the 15 seconds cover them together and not
    // one by one.
    accounts.forEach((account) => connect(world, account))
    // FAILED and DISCONNECTED count as settled too, so a quick failure doesn't use up the whole
    // wait.
    const settled = ({ connection }: Account) => !['CONNECTING', 'SYNCING'].includes(connection.state)
    await waitUntil(() => accounts.every(settled), 15_000)
    // An account still connecting when the wait ends is treated as failed, and without an error
    // text it is reported as timed out.
    const failed = accounts.filter(({ connection }) => connection.state !== 'CONNECTED')
    // The message names three accounts at most: 5 failures give three reasons followed by a line
    // with the total of 5.
    const reasons = failed.slice(0, 3).map(({ name, connection }) => `${name}：${connection.error ?? '连接超时'}`)
    if (failed.length > 3) reasons.push(`共 ${failed.length} 个账号连接失败`)
    if (failed.length > 0) throw new Refusal(reasons.join('；'))
    return ok()
  })

  service.post<{ Body: { accountId?: string } }>('/api/v1/accounts/stopAccountMonitor', async ({ body }) => {
    selectedAccounts(body.accountId).forEach((account) => disconnect(world, account))
    return ok()
  })
}
