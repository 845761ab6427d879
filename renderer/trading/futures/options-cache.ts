/*
 * Answers requests for account options and for the user's workflows from memory or, when the
 * stored list is too old or a reload is forced, from the server. A reply with a code other than 0
 * becomes a thrown error, so a failed read is never stored as an empty list. Workflow lists are
 * kept by user id, so one user is not shown another's.
 */
import { getUserId } from '@/renderer/shell/auth/session'
import { READ_LIMIT } from '@/renderer/trading/api/read-limit'
import { futureAccountApi, workflowApi } from '@/renderer/trading/api/futures-api'
import type { Workflow } from '@/renderer/trading/api/futures-records'

const OPTIONS_CACHE_TTL_MS = 60_000

/** A list that every dialog of the window shares for a minute, and one request for all who ask meanwhile. */
class CachedList<Item> {
  items: Item[] | null = null
  private loadedAt = 0
  private running: Promise<Item[]> | null = null

  constructor(private readonly read: () => Promise<Item[]>) {}

  load(force: boolean): Promise<Item[]> {
    // A list that is 59,999 ms old is still served; at 60,000 ms it is read again.
    if (!force && this.items && Date.now() - this.loadedAt < OPTIONS_CACHE_TTL_MS) return Promise.resolve(this.items)
    // Even a forced load joins a request that is already running. After a failure the old items
    // and their time stay, and clearing `running` lets the next call try again.
    this.running ??= this.read()
      .then((items) => {
        this.items = items
        this.loadedAt = Date.now()
        return items
      })
      .finally(() => (this.running = null))
    return this.running
  }
}

const accountOptions = new CachedList(async () => {
  const { code, message, data } = await futureAccountApi.getFutureAccountOptions(getUserId(), READ_LIMIT)
  if (code !== 0) throw new Error(message || '获取期货账号数据异常!')
  return (data ?? []).map(({ accountId, accountName }) => ({ id: accountId, name: accountName }))
})

const workflowLists = new Map<string, CachedList<Workflow>>()

function workflowList(): CachedList<Workflow> {
  const userId = getUserId()
  let list = workflowLists.get(userId)
  if (!list) {
    list = new CachedList(async () => {
      const { code, message, data } = await workflowApi.getWorkflowList({ userId, source: 'user' }, READ_LIMIT)
      // Number() also accepts a code that arrives as the text "0".
      if (Number(code) !== 0) throw new Error(message || '加载工作流策略失败')
      return data ?? []
    })
    workflowLists.set(userId, list)
  }
  return list
}

export const firmofferOptionsCache = {
  loadFutureAccountOptions: (force = false) => accountOptions.load(force),
  /** Of any age; null before the first load. */
  getCachedFutureAccountOptions: () => accountOptions.items,

  loadWorkflowList(force = false): Promise<Workflow[]> {
    const list = workflowList()
    // Unlike the account options, a failed workflow list is dropped, so the cached getter returns
    // null afterwards. `list` was fetched before the request, so a change of user meanwhile cannot
    // clear the wrong one.
    return list.load(force).catch((error: unknown) => {
      list.items = null
      throw error
    })
  },
  getCachedWorkflowList: () => workflowList().items,
}
