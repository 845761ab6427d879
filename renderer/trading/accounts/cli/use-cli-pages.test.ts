/*
 * Checks paging, refreshing and account changes of the CLI lists against a fake desktop bridge.
 * Each read is recorded in `requests` and stays open until the test answers it, so responses can
 * arrive late or in the wrong order. The composable runs in an effect scope with a reactive
 * account, and changes to either the account or the filters take effect after a tick.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, reactive, type EffectScope } from 'vue'
import type { LiveCliPage, LiveCliQuery } from '@/common/live-cli'
import { useCliPages } from './use-cli-pages'

const requests: {
  query: LiveCliQuery
  respond(page: Partial<LiveCliPage>): Promise<void>
  fail(text: string): Promise<void>
}[] = []
/**
 * A timer runs after the pending promise callbacks, so the composable has handled the response by
 * the time this resolves.
 */
const settled = () => new Promise<void>((resolve) => setTimeout(resolve))

let scope: EffectScope
let account: { accountId: number; accountCode: string }
let pages: ReturnType<typeof useCliPages>
beforeEach(() => {
  requests.length = 0
  account = reactive({ accountId: 5, accountCode: '60032215' })
  vi.stubGlobal('desktopApi', {
    readLiveCli: (query: LiveCliQuery) =>
      new Promise((resolve, reject) => {
        // The account is noted when the request is made. A late response therefore still names the
        // account it was asked for, even if another one is selected by then.
        const own = { realAccountId: query.realAccountId, accountCode: account.accountCode }
        requests.push({
          query,
          respond(page) {
            resolve({ account: own, items: [], ...page })
            return settled()
          },
          fail(text) {
            // Electron wraps errors from the main process in this prefix; the tests expect the
            // user to see just the text after it.
            reject(new Error(`Error invoking remote method 'live-cli:read': Error: ${text}`))
            return settled()
          },
        })
      }),
  })
  scope = effectScope()
  pages = scope.run(() => useCliPages(account))!
})
afterEach(() => {
  scope.stop()
  vi.unstubAllGlobals()
})

/**
 * The cursor doubles as the id of the only row, so the rows on screen reveal which response was
 * used.
 */
const more = (nextLastId: string) => ({ items: [{ cli_order_id: nextLastId }], meta: { hasMore: true, nextLastId } })
const cursors = () => requests.map(({ query }) => query.lastId)
const shownIds = () => pages.shown.value.map(({ cli_order_id: id }) => id)

test('paging back through the orders reuses the earlier cursors', async () => {
  pages.openKind('orders')
  await nextTick()
  expect(requests[0].query).toEqual({ realAccountId: 5, kind: 'orders', count: 20, status: 'ALL' })
  await requests[0].respond(more('a'))
  pages.goToPage(1)
  await requests[1].respond(more('b'))
  pages.goToPage(2)
  await requests[2].respond({ items: [], meta: { hasMore: false, nextLastId: 'c' } })
  expect(pages.hasNext.value).toBe(false)
  // The third page said there is no more, so this call sends nothing. The next recorded request is
  // the step back to page 1.
  pages.goToPage(3)
  pages.goToPage(1)
  await requests[3].respond(more('b'))
  pages.goToPage(0)
  // Page 0 has no cursor, page 1 starts after "a" and page 2 after "b". Going back sends "a" again
  // and then none, not the cursor of the page just left.
  expect(cursors()).toEqual([undefined, 'a', 'b', 'a', undefined])
})

test('a response for another page, filter or list is ignored', async () => {
  pages.openKind('orders')
  await nextTick()
  pages.status.value = 'REJECTED'
  await nextTick()
  expect(requests.map(({ query }) => query.status)).toEqual(['ALL', 'REJECTED'])
  // The answer to the unfiltered request arrives after the filter has changed. It must neither
  // show its rows nor end the loading state of the newer request.
  await requests[0].respond(more('late'))
  expect({ shownIds: shownIds(), isLoading: pages.isLoading.value }).toEqual({ shownIds: [], isLoading: true })
  await requests[1].respond(more('wanted'))
  expect({ shownIds: shownIds(), isLoading: pages.isLoading.value }).toEqual({ shownIds: ['wanted'], isLoading: false })

  void pages.refresh()
  Object.assign(account, { accountId: 6, accountCode: '1' })
  await nextTick()
  await requests[2].fail('too late to matter')
  // A change of account returns to the positions list, whose query has no page size, cursor or
  // status.
  expect(requests[3].query).toEqual({ realAccountId: 6, kind: 'positions' })
  expect(requests).toHaveLength(4)
  expect(pages.read.value.error).toBe('')
})

test('a refresh during a read reads again, and the older response never replaces the newer', async () => {
  void pages.refresh()
  // The second call does not share the read in progress, since that one may have started before
  // the change the caller wants to see.
  const refreshed = pages.refresh()
  const holding = (symbol: string) => ({ available: true, items: [{ symbol, volume: 1 }] })
  await requests[1].respond(holding('newer'))
  expect(await refreshed).toBe(true)
  await requests[0].respond(holding('older'))
  expect({ symbol: pages.shown.value[0].symbol, isLoading: pages.isLoading.value }).toEqual({
    symbol: 'newer',
    isLoading: false,
  })
})

test('a failure keeps the loaded rows, and a response for another account is never shown', async () => {
  void pages.refresh()
  await requests[0].respond({ available: true, items: [{ symbol: 'CU2603', volume: 2 }] })
  void pages.refresh()
  await requests[1].fail('本地服务响应超时，请稍后刷新')
  expect({ error: pages.read.value.error, shownLength: pages.shown.value.length }).toEqual({
    error: '本地服务响应超时，请稍后刷新',
    shownLength: 1,
  })
  void pages.refresh()
  // The id matches but the account code does not, which is enough to refuse the rows. The earlier
  // rows stay marked as loaded.
  await requests[2].respond({ account: { realAccountId: 5, accountCode: '88120037' } })
  expect(pages.read.value).toMatchObject({ error: '返回账号不一致，已停止展示', isLoaded: true })
})

test('positions are paged locally, and a shrinking list never leaves an empty page', async () => {
  const positions = (count: number) => ({
    available: true,
    items: Array.from({ length: count }, () => ({ volume: 1 })),
  })
  void pages.refresh()
  await requests[0].respond(positions(45))
  // 45 positions make pages of 20, 20 and 5 rows. The third is cut from the rows already loaded,
  // so the request count stays at 1.
  pages.goToPage(2)
  expect({
    shownLength: pages.shown.value.length,
    hasNext: pages.hasNext.value,
    requestCount: requests.length,
  }).toEqual({ shownLength: 5, hasNext: false, requestCount: 1 })
  void pages.refresh()
  await requests[1].respond(positions(30))
  // 30 rows fill pages 0 and 1 only, so the view moves from page 2 to page 1 with its 10 rows.
  expect({ page: pages.page.value, shownLength: pages.shown.value.length }).toEqual({ page: 1, shownLength: 10 })
})
