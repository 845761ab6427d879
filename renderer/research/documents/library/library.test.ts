/*
 * Tests the library's logic without rendering its components: card figures, sparkline geometry,
 * paging, URLs, the creation form and the card list. Requests are replaced by spies on the
 * endpoint objects, and the composables run inside effect scopes that stand in for a component.
 * The longer tests steer the order of events by hand, since they are about requests that finish
 * after the user has moved on.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { capabilitiesState } from '@/renderer/research/foundation/capabilities'
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import { ApiError } from '@/renderer/research/foundation/errors/api-error'
import type { ResearchAsset } from '@/renderer/research/foundation/records/assets'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { toast } from '@/renderer/ui/overlays/toast'
import { readAssetPages } from '../shared/asset-pages'
import { cardFigures } from './card-figures'
import { selectionOf, selectionUrl } from './library-url'
import { monotoneSparklinePath, sparklineOf } from './sparkline'
import { useCreateForm } from './use-create-form'
import { useLibraryList } from './use-library-list'

// The first case mixes a fraction with finished percent text. The second finds the return in the
// preview under its other name and the rest in the metrics. The third shows that a factor ignores
// the metrics, even with a Sharpe of 2 there.
test.each([
  [
    'factor',
    { performance_preview: { total_return: 0.1234, sharpe: -1.5, max_drawdown: '8.9%' } },
    ['因子收益 12.34% positive', '夏普比率 -1.50 negative', '最大回撤 8.9% negative'],
  ],
  [
    'strategy',
    {
      performance_preview: { return: -0.25 },
      metrics: { total_return: 9, sharpe_ratio: '1.75', maximum_drawdown: 0.31 },
    },
    ['总收益 -25% negative', '夏普比率 1.75 positive', '最大回撤 31% negative'],
  ],
  ['factor', { performance_preview: null, metrics: { sharpe: 2 } }, ['因子收益 —', '夏普比率 —', '最大回撤 —']],
] as const)('a %s card ties each figure to its field', (kind, run, expected) => {
  // A figure without a tone ends in a blank, which `trim` removes, so a missing value reads as
  // label and dash.
  expect(
    cardFigures(kind, run, 'zh-CN').map(({ label, value, tone = '' }) => `${label} ${value} ${tone}`.trim()),
  ).toEqual(expected)
})

test('a sparkline breaks at gaps and does not overshoot a peak', () => {
  // The known values 1, 0 and -1 span 2, so their heights are 28 - 24, 28 - 12 and 28 - 0. The
  // gaps keep their places on the x axis, which puts the points at 0, 50 and 100. Without a total
  // return the last value, -1, sets the tone.
  const { segments, tone } = sparklineOf({ equity: [{ v: 1 }, {}, { equity: 0 }, {}, { value: -1 }] })
  expect({ segments, tone }).toEqual({
    segments: [[{ x: 0, y: 4 }], [{ x: 50, y: 16 }], [{ x: 100, y: 28 }]],
    tone: 'negative',
  })
  // The slopes are 2 and -2, so the tangent at the peak is 0 and the control points beside it stay
  // at height 6.
  expect(
    monotoneSparklinePath([
      { x: 0, y: 0 },
      { x: 3, y: 6 },
      { x: 6, y: 0 },
    ]),
  ).toBe('M0,0 C1,2 2,6 3,6 C4,6 5,2 6,0')
})

test('paging asks for counts once and ends at a cursor that it has seen', async () => {
  const listPage = vi.spyOn(factorsApi, 'listPage')
  // The third answer repeats cursor 'b', which would loop for ever; reading stops after three
  // pages although nine were asked for.
  for (const next_cursor of ['b', 'c', 'b']) listPage.mockResolvedValueOnce({ factors: [], next_cursor })
  const read = { kind: 'factor', market: 'all', query: '', cursor: null, pageCount: 9, withCounts: true } as const
  expect(await readAssetPages(read, new AbortController().signal)).toMatchObject({ cursor: null, pagesRead: 3 })
  expect(listPage.mock.calls.map(([query]) => query?.includeCounts)).toEqual([true, false, false])
})

test("a strategy's URL drops the run that the factor page left behind", () => {
  // `session` belongs to neither page and survives, while the empty run and tuning ids produce no
  // parameters at all.
  const url = selectionUrl(
    'https://app.invalid/strategies?session=s1&run=r1&tuning_id=t1',
    'strategy',
    selectionOf('a1'),
  )
  expect(url.pathname + url.search).toBe('/strategies/a1?session=s1&strategy_view=code')
})

function openCreateForm() {
  const create = vi.spyOn(strategiesApi, 'create')
  onTestFinished(() => create.mockRestore())
  // While capabilities load, `submit` returns without sending anything.
  capabilitiesState.loading = false
  const page = { onCreatingChange: vi.fn(), onCreated: vi.fn(), onFailedUnseen: vi.fn(), onUncertain: vi.fn() }
  // The scope gives the form's watchers and its dispose hook an owner, as a component would.
  const form = effectScope().run(() =>
    useCreateForm({ kind: 'strategy', userId: () => 'u1', mayLeave: async () => true, ...page }),
  )!
  // Opening comes first, because `submit` does nothing while the dialog is closed.
  form.setOpen(true)
  form.change({ title: '均线' })
  return { create, form, ...page }
}

test('after a creation without a result the list is reloaded, and a strategy is said to exist perhaps', async () => {
  const { create, form, onUncertain } = openCreateForm()
  create.mockRejectedValue(new ApiError('策略请求超时，请稍后重试。', 408, undefined))
  await form.submit()
  expect(onUncertain).toHaveBeenCalledOnce()
  expect(form.createError).toMatch('策略可能已经创建')

  // A 409 is a definite refusal, so its own message is shown and the count of `onUncertain` calls
  // stays at one.
  create.mockRejectedValue(new ApiError('策略名称已存在', 409, undefined))
  await form.submit()
  expect(onUncertain).toHaveBeenCalledOnce()
  expect(form.createError).toBe('策略名称已存在')
})

test('a creation that hangs can be left; it is not sent again, and its outcome is told without opening anything', async () => {
  const { create, form, onCreatingChange, onCreated, onFailedUnseen } = openCreateForm()
  // Placeholders until the mocked `create` runs and swaps in the functions that settle its
  // promise.
  let settle = { resolve(_asset: ResearchAsset) {}, reject(_reason: Error) {} }
  create.mockImplementation(() => new Promise((resolve, reject) => (settle = { resolve, reject })))
  const attempt = form.submit()
  // Can be checked without awaiting, because the form's watcher flushes synchronously.
  expect(onCreatingChange).toHaveBeenLastCalledWith(true)
  form.setOpen(false)
  expect(onCreatingChange).toHaveBeenLastCalledWith(false)
  form.setOpen(true)
  await form.submit()
  expect(create).toHaveBeenCalledTimes(1)
  // Reopening during a request resets nothing, so the user finds the form as it was sent.
  expect({ isCreating: form.isCreating, title: form.fields.title }).toEqual({ isCreating: true, title: '均线' })
  form.setOpen(false)
  settle.reject(new ApiError('策略名称已存在', 409, undefined))
  await attempt
  expect(onFailedUnseen).toHaveBeenCalledWith('策略名称已存在')

  form.setOpen(true)
  const next = form.submit()
  // `submit` awaits `mayLeave` before it sends. Until the second call has arrived, `settle` still
  // belongs to the first request.
  await vi.waitFor(() => expect(create).toHaveBeenCalledTimes(2))
  form.setOpen(false)
  const asset = { strategy_id: 's1' } as unknown as ResearchAsset
  settle.resolve(asset)
  await next
  // The false says that nobody is waiting in the dialog, so the page should not open the new
  // asset.
  expect(onCreated).toHaveBeenCalledWith(asset, false)
})

test('a failed deletion is said until the next action or a reload without the asset, or once the page was left', async () => {
  const { page } = stubPage()
  onTestFinished(() => void vi.unstubAllGlobals())
  const factor = { id: 'f1', title: '动量' } as unknown as ResearchAsset
  const listPage = vi.spyOn(factorsApi, 'listPage').mockResolvedValue({ factors: [factor] })
  vi.spyOn(factorsApi, 'delete').mockRejectedValue(new ApiError('请求超时', 408, undefined))
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const list = scope.run(() =>
    useLibraryList(
      'factor',
      () => 'u1',
      () => false,
    ),
  )!
  // Focus makes the list reload itself. Waiting for exactly one more read and an idle list ensures
  // that the result has been applied before the test goes on.
  const reloaded = async () => {
    const reads = listPage.mock.calls.length
    page.dispatchEvent(new Event('focus'))
    await vi.waitFor(() =>
      expect({ reads: listPage.mock.calls.length, reading: list.reading }).toEqual({ reads: reads + 1, reading: null }),
    )
  }
  await reloaded()
  expect(await list.deleteAsset(factor)).toBe(false)
  list.setMarket(list.markets.at(-1)!)
  // The watcher on the market runs on the next tick; without this wait `reading` would still be
  // null from the previous load.
  await nextTick()
  await vi.waitFor(() => expect(list.reading).toBeNull())
  await reloaded()
  // The message has outlived a change of market and an automatic reload, since both still list the
  // factor.
  expect(list.error).toBe('请求超时')
  listPage.mockResolvedValue({ factors: [] })
  await reloaded()
  expect(list.error).toBe('')

  const told = vi.spyOn(toast, 'error').mockReturnValue()
  vi.mocked(factorsApi.delete).mockRejectedValue(new ApiError('因子正在使用', 409, undefined))
  const deletion = list.deleteAsset(factor)
  // Stopping the scope before the rejection arrives stands for leaving the page, so the failure
  // has to go to a toast.
  scope.stop()
  await deletion
  expect(told.mock.calls).toEqual([['删除因子“动量”：因子正在使用', undefined]])
})
