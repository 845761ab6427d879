/*
 * Mounts the run panel in a browser against a stubbed `fetch` that plays the server for one run,
 * `r`. The stub is in place before the panel mounts, so its first requests already get these
 * answers. The tests then click, sign out or change the run's state, and wait for what the page
 * shows. The stub and the stored token are removed after each test, so none of them starts signed
 * in by accident.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { h, shallowReactive } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import type { StrategyBacktest } from '@/renderer/research/foundation/records/runs'
import RunPanel from './RunPanel.vue'

const DIVIDEND = { credit_date: '2024-07-01', symbol: '600102.SH', quantity: 900, per_share: 0.1234, amount: 111.06 }

afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

/** Returns the POST requests that the panel makes. */
function showBacktest(fields: StrategyBacktest, props: object = {}): string[] {
  const posts: string[] = []
  // The last part of the path picks the answer. Whatever is neither the run, its events nor a
  // cancellation gets an empty result, except that the field `account_summary` holds the dividend.
  vi.stubGlobal('fetch', async (url: string, { method }: RequestInit = {}) => {
    // Built again for each request, so a test that changes `fields` later changes what the next
    // read returns.
    const run = { id: 'r', market: 'stock', ...fields }
    const { pathname, searchParams } = new URL(url, location.href)
    const action = pathname.split('/').at(-1)!
    const field = searchParams.get('field')
    // This stream stays open and sends nothing, so no change of the run reaches the panel through
    // it.
    if (action === 'events') return new Response(new ReadableStream())
    if (method === 'POST') posts.push(action)
    if (action === 'r' || action === 'cancel') return Response.json({ ...run, cancel_requested: action === 'cancel' })
    const data = field === 'account_summary' ? { cash_dividends: [DIVIDEND] } : null
    return Response.json({ run_id: 'r', field, offset: 0, total: null, points: null, data })
  })
  renderInResearch(() => () => h(RunPanel, { kind: 'strategy', selectedRunId: 'r', ...props }))
  return posts
}

const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Reads the page once and does not retry, so an awaited check has to come first.
 */
const textsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent.trim())

it('shows the account figures and reads the dividends, which a sign-out hides', async () => {
  localStorage.setItem('token', 't')
  // The summary itself lists no dividends, but the count says that there is one, so the rows in
  // the table have to come from the separate `account_summary` answer.
  showBacktest({
    status: 'succeeded',
    final_equity: 5000,
    account_summary: { total_fee: 12 },
    metrics: { cash_dividend_count: '1' },
  })
  const dividends = page.getByRole('table', { name: '现金分红到账明细' })
  await expect.element(dividends).toBeVisible()
  expect(textsOf('.account-figures :is(dt, dd)')).toEqual(['最终权益', '¥5,000.00', '手续费', '¥12.00'])
  expect(textsOf('.dividends th')).toEqual(['到账日期', '标的', '持股数量', '每股金额', '实收金额'])
  expect(textsOf('.dividends td')).toEqual(['2024/07/01', '600102.SH', '900', '¥0.1234', '¥111.06'])

  localStorage.removeItem('token')
  // Browsers send this event to other windows, not to the one that changed the storage, so the
  // test dispatches it.
  window.dispatchEvent(new StorageEvent('storage', { key: 'token' }))
  await expect.element(dividends).not.toBeInTheDocument()
})

it('cancels once on a double click, and offers nothing that needs a result', async () => {
  const posts = showBacktest({ status: 'running' }, { onRestoreRun() {}, onSaveVersion() {} })
  await button('取消回测').dblClick()
  await expect.element(button('提交中…')).toBeDisabled()
  expect(posts).toEqual(['cancel'])
  for (const name of ['覆盖当前配置', '保存为版本', '分享回测结果']) await expect.element(button(name)).toBeDisabled()
})

it('shows why a repair request failed and lets the user send it again', async () => {
  // A technical message like this one must give way to the fixed text expected below.
  const onRepairRun = vi.fn().mockRejectedValue(new TypeError('x is undefined'))
  showBacktest({ status: 'failed', error: null }, { onRepairRun })
  await expect.element(page.getByText('回测失败，请查看运行日志。')).toBeVisible()
  await button('AI 修复').dblClick()
  await expect.element(page.getByText('无法发送修复请求，请稍后重试。')).toBeVisible()
  await expect.element(button('AI 修复')).toBeEnabled()
  expect(onRepairRun).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ id: 'r' }))
})

it('reads the run again as soon as the history says that it has ended', async () => {
  const fields = { status: 'running' }
  const props = shallowReactive({ runs: [{ id: 'r', ...fields }] })
  showBacktest(fields, props)
  await expect.element(button('取消回测')).toBeVisible()
  // Changed before `runs` is replaced, so that the read which follows finds the run ended.
  fields.status = 'succeeded'
  // The object is reactive at its top level only, so the list is replaced and not edited in place.
  props.runs = [{ id: 'r', ...fields }]
  await expect.element(button('取消回测')).not.toBeInTheDocument()
})
