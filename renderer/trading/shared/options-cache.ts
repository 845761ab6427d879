import { getUserId } from '@/renderer/shell/auth/session'
import { futureAccountApi, workflowApi } from '@/renderer/trading/api/futures-api'
import type { Workflow } from '@/renderer/trading/api/futures-records'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { steadyNow } from '@/renderer/utils/steady-now'

const OPTIONS_CACHE_TTL_MS = 60_000

/** A list cached for a minute across the window's dialogs. Concurrent callers share one request. */
class CachedList<Item> {
  items: Item[] | null = null
  private loadedAt = 0
  private running: Promise<Item[]> | null = null

  constructor(private readonly read: () => Promise<Item[]>) {}

  load(force: boolean): Promise<Item[]> {
    const isFresh = steadyNow() - this.loadedAt < OPTIONS_CACHE_TTL_MS
    // An empty list is read again: it is also what a response without data comes to.
    if (!force && this.items?.length && isFresh) return Promise.resolve(this.items)
    this.running ??= this.read()
      .then((items) => {
        this.items = items
        this.loadedAt = steadyNow()
        return items
      })
      .finally(() => (this.running = null))
    return this.running
  }
}

const accountOptions = new CachedList(async () => {
  const response = await futureAccountApi.getFutureAccountOptions(getUserId())
  const { data = [] } = assertEnvelopeOk(response, '获取期货账号数据异常!')
  return data.map(({ accountId, accountName }) => ({ id: accountId, name: accountName, code: accountId }))
})

const workflowLists = new Map<string, CachedList<Workflow>>()

function workflowList(): CachedList<Workflow> {
  const userId = getUserId()
  let list = workflowLists.get(userId)
  if (!list) {
    list = new CachedList(async () => {
      const response = await workflowApi.getWorkflowList({ userId, source: 'user' })
      return assertEnvelopeOk(response, '加载工作流策略失败').data ?? []
    })
    workflowLists.set(userId, list)
  }
  return list
}

export const firmofferOptionsCache = {
  /** Always afresh, so that an account which has just been added is offered. */
  loadFutureAccountOptions: () => accountOptions.load(true),
  /** Of any age; null before the first load. */
  getCachedFutureAccountOptions: () => accountOptions.items,

  loadWorkflowList(): Promise<Workflow[]> {
    const list = workflowList()
    return list.load(false).catch((error: unknown) => {
      list.items = null
      throw error
    })
  },
  getCachedWorkflowList: () => workflowList().items,
}
