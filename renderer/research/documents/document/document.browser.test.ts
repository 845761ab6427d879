/*
 * Runs DocumentWorkspace in a real browser against a fake asset service, with the run and tuning
 * panels replaced by stubs that draw nothing. The tests act on both sides: they type and click as
 * the user, and they change the service's asset directly, then dispatch `yune-workspace-reconcile`
 * to make the document read it again. Where the order of events matters, a mocked request stays
 * pending until the test calls its `answer` or `refuse`, so typing, leaving or switching tabs
 * falls into a known moment.
 */
import { EditorView } from '@codemirror/view'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { cleanup } from 'vitest-browser-vue'
import { cdp, page, userEvent } from 'vitest/browser'
import { h, nextTick, ref, toValue, type MaybeRefOrGetter } from 'vue'
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import { showLocale } from '@/renderer/research/foundation/i18n'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import type { ResearchAsset } from '@/renderer/research/foundation/records/assets'
import { tuningWorkOf } from '@/renderer/research/runs/tuning/tuning-work'
import { endLogin } from '@/renderer/shell/auth/login-signal'
import { toast } from '@/renderer/ui/overlays/toast'
import { countPresses } from '@/renderer/utils/note-press'
import { failure, fakeAssetService } from '../testing/fake-assets'
import type { DocumentProps } from './document-resource'
import DocumentWorkspace from './DocumentWorkspace.vue'

// Vitest hoists this call above the imports, so the factory fetches `watch` itself instead of
// using the imported names.
vi.mock('@/renderer/research/runs/RunPanel.vue', async () => {
  const { watch } = await vi.importActual<typeof import('vue')>('vue')
  interface Props {
    active: boolean
    selectedRunId: string
    savedResultOnly: boolean
    onRunUpdated(run: object): void
  }
  /** Reads the selected run of a history while it is on screen. */
  function setup(props: Props) {
    // Skips false and an empty id. A reported run has already ended, as failed.
    const read = (id: string | false) => id && props.onRunUpdated({ run_id: id, status: 'failed' })
    // While the panel is inactive or shows only a saved result, the source is false and nothing is
    // reported. `immediate` covers a panel that is already active when it mounts.
    watch(() => props.active && !props.savedResultOnly && props.selectedRunId, read, { immediate: true })
    return () => null
  }
  // `onRunUpdated` is declared as a prop so that setup can call the listener from `props`;
  // undeclared, it would land in the attributes.
  return { default: { props: ['active', 'selectedRunId', 'savedResultOnly', 'onRunUpdated'], setup }, __esModule: true }
})
vi.mock('@/renderer/research/runs/TuningPanel.vue', () => ({ default: () => null, __esModule: true }))
// Spies sit on shared API objects and would otherwise carry their answers into the next test.
afterEach(() => {
  vi.restoreAllMocks()
  endLogin()
})

/**
 * For polls that wait for an autosave, which can outlast the one second that expect.poll allows by
 * default.
 */
const WAIT = { timeout: 10_000 }
/**
 * Has no `standard_symbol` on purpose: the first test expects the document to fill it in.
 */
const backtest = {
  period_start: '2024-01-02',
  period_end: '2024-06-28',
  frequency: '1d',
  init_balance: 500000,
  commission_rate: 0.0003,
  slippage: 0.002,
  margin_rate: 1,
}

/**
 * Mounts the workspace without waiting, so callers must first wait for an element. `props` may be
 * a getter: it is read inside the render function, so a ref used in it updates the open document.
 * Its `resource` replaces the default one. The returned service lets a test change the asset or
 * override a method.
 */
function showStrategy(fields: Partial<ResearchAsset>, props: MaybeRefOrGetter<Partial<DocumentProps>> = {}) {
  const service = fakeAssetService('strategy', { parameters: { backtest }, ...fields })
  // Every call installs the empty history again, so a test that needs other runs must mock
  // `backtests` after showStrategy.
  vi.spyOn(strategiesApi, 'backtests').mockResolvedValue({ runs: [] })
  const resource = { kind: 'strategy', id: 'a1' } as const
  void renderInResearch(
    () => () =>
      h(DocumentWorkspace, { kind: 'strategy', resource, ...toValue(props), style: 'width: 400px; height: 800px' }),
  )
  return service
}

// The asset lacks a benchmark and carries the diagnostic for it. The form nevertheless shows the
// ETF default without an alert and counts as saved, because a displayed default is not yet an
// edit.
test("an ETF strategy's shown benchmark is written by the run start, whose retry is the same request", async () => {
  const run = vi.spyOn(strategiesApi, 'run').mockRejectedValue(failure(0))
  const diagnostics = [{ field: 'backtest.standard_symbol', message: '基准指数不能为空' }]
  const service = showStrategy({
    market: 'etf',
    parameter_validation: { status: 'invalid', config_revision: 1, diagnostics },
  })
  await expect.element(page.getByLabelText('基准指数')).toHaveTextContent('沪深 300')
  await expect.element(page.getByLabelText('初始资金')).toHaveValue(500000)
  await expect.element(page.getByLabelText('手续费率')).toHaveValue(0.0003)
  await expect.element(page.getByLabelText('滑点')).toHaveValue(0.002)
  await expect.element(page.getByRole('button', { name: '保存策略' })).toHaveTextContent('已保存')
  expect(document.querySelector('[role="alert"]')).toBeNull()

  service.asset.parameter_validation = null
  await page.getByRole('button', { name: '运行回测' }).click()
  await expect.element(page.getByText('未收到确认，请核对是否生效。')).toBeVisible()
  // Only the start writes the default into the draft, next to the unchanged settings.
  expect(service.asset.parameters_draft).toEqual({ backtest: { ...backtest, standard_symbol: 'csi300' } })
  ;(page.getByRole('button', { name: '运行回测' }).element() as HTMLElement).click()
  // The first call exists by now, so the expected value is fixed: two calls with equal arguments,
  // including whatever identifies the request.
  await expect.poll(() => run.mock.calls).toEqual([run.mock.calls[0], run.mock.calls[0]])
  // The code was not touched and stays at revision 1; writing the benchmark raised the
  // configuration from 1 to 2.
  expect(run.mock.calls[0][1]).toMatchObject({ expected_source_revision: 1, expected_config_revision: 2 })
})

test('the binding editor follows the working copy, whatever a poll brings', async () => {
  // f1 is in the factor list. f2 is missing from it and can be read only when deleted factors are
  // included, so its title must come from that second way.
  const [f1, deleted] = ['f1', 'f2'].map((id) => ({ id, title: `因子 ${id}`, market: 'stock' }) as ResearchAsset)
  vi.spyOn(factorsApi, 'listPage').mockResolvedValue({ factors: [f1] })
  vi.spyOn(factorsApi, 'get').mockImplementation(async (_id, includesDeleted) => {
    if (!includesDeleted) throw failure(404)
    return deleted
  })
  vi.spyOn(strategiesApi, 'factorVersions').mockResolvedValue({ versions: [] })
  // The bound version cannot be read either, which is why the version field is expected to show
  // the bare id `v2`.
  vi.spyOn(strategiesApi, 'factorVersion').mockRejectedValue(failure(404))
  const service = showStrategy({ factor_binding: { factor_id: 'f1', factor_version_id: 'v1' } })
  const poll = () => window.dispatchEvent(new Event('yune-workspace-reconcile'))
  const factor = page.getByRole('combobox', { name: '因子', exact: true })
  await expect.element(factor).toHaveValue('因子 f1')

  // The user has changed nothing yet, so the poll may replace f1 by f2 in the editor.
  Object.assign(service.asset, { config_revision: 2, factor_binding: { factor_id: 'f2', factor_version_id: 'v2' } })
  poll()
  await expect.element(factor).toHaveValue('因子 f2')
  await expect.element(page.getByRole('combobox', { name: '因子版本' })).toHaveValue('v2')

  await factor.click()
  // Enter with `isComposing` confirms an input method's text. It must not pick an option or close
  // the list, since the next step still clicks in it.
  factor.element().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true }))
  await page.getByRole('option', { name: '不绑定因子' }).click()
  // This poll can still bring the f2 binding while the choice is unsaved. The choice has to
  // survive it and reach the service as null.
  poll()
  await expect.poll(() => service.asset.factor_binding, WAIT).toBeNull()
})

test('an earlier version replaces content that no version holds only after a question', async () => {
  const versions = [{ id: 'v1', version: 1, name: '首版' }]
  const restore = vi.spyOn(strategiesApi, 'restoreVersion').mockResolvedValue({} as never)
  // `modified: true` says that the current content differs from version 1, so going back would
  // lose it.
  const service = showStrategy({ current_version: { version: 1, modified: true } })
  service.versions.mockResolvedValue({ versions } as never)
  await page.getByRole('tab', { name: '版本历史' }).click()
  const goBack = page.getByRole('button', { name: '回退至 V1：首版' })
  await goBack.click()
  const question = page.getByRole('alertdialog').or(page.getByRole('dialog'))
  await question.getByRole('button', { name: '取消' }).click()
  expect(restore).not.toHaveBeenCalled()
  await goBack.click()
  service.writeSource('from the agent')
  window.dispatchEvent(new Event('yune-workspace-reconcile'))
  // One read came from opening and the second from the poll. Without this wait the click could
  // come before the document knows the agent's text.
  await expect.poll(() => service.getSource.mock.calls.length).toBe(2)
  // The user agreed to replace the older content, not what the agent has just written. This click
  // therefore only brings the question again, and the next one restores.
  await question.getByRole('button', { name: '替换' }).click()
  await expect.element(question.getByText('内容刚刚有更新，仍要替换？')).toBeVisible()
  expect(restore).not.toHaveBeenCalled()
  await question.getByRole('button', { name: '替换' }).click()
  await expect.poll(() => restore.mock.calls.length).toBe(1)

  // With nothing unversioned to lose, the same button restores at once: the second call arrives
  // without any answer to a question.
  service.asset.current_version = { version: 1, modified: false }
  window.dispatchEvent(new Event('yune-workspace-reconcile'))
  await page.getByRole('tab', { name: '版本历史' }).click()
  await expect.element(goBack).toBeEnabled()
  await goBack.click()
  await expect.poll(() => restore.mock.calls.length).toBe(2)
})

test('a click on the divider in a small window keeps the width that was chosen in a large one', async () => {
  // The preferred width is remembered across documents, so the entry has to go when the test ends.
  localStorage.setItem('yune-next.factor-detail.left-width', '700')
  onTestFinished(() => localStorage.removeItem('yune-next.factor-detail.left-width'))
  showStrategy({})
  const strategy = page.getByRole('region', { name: '策略文档' })
  const divider = page.getByRole('separator', { name: '调整设置与结果面板宽度' })
  // The minimum width overrides the 400px given at mounting, which makes the region as wide as the
  // case needs.
  async function showsWidth(width: number, within: number) {
    ;(strategy.element() as HTMLElement).style.minWidth = `${within}px`
    await expect.element(divider).toHaveAttribute('aria-valuenow', String(width))
  }
  // At 1000px the preferred 700 does not fit and 492 is shown. A click without a drag must not
  // store the 492: with 1250px the divider has to return to 700.
  await showsWidth(492, 1000)
  await divider.click()
  await showsWidth(700, 1250)
})

test('an invalid name is pointed out and never saved', async () => {
  const onDirtyChange = vi.fn()
  const service = showStrategy({}, { onDirtyChange })
  await page.getByRole('button', { name: '编辑策略名称' }).click()
  // Neither Enter here nor the save button below may send the name.
  await userEvent.keyboard('{End}.py{Enter}')
  await expect.element(page.getByText(/^策略名称无效/)).toBeVisible()
  await page.getByRole('button', { name: '保存策略' }).click()
  expect(service.patch).not.toHaveBeenCalled()
  // The rejected text still counts as unsaved, so the host does not let the user leave as if
  // nothing were open.
  expect(onDirtyChange).toHaveBeenLastCalledWith(true)
})

test('a description keeps its lines, and Escape brings the earlier text back after an autosave', async () => {
  const service = showStrategy({ description: 'one\ntwo' })
  await page.getByRole('button', { name: '编辑策略描述' }).click()
  // Ctrl+End moves to the end of the whole text. Enter then adds a line, unlike in the name field,
  // where it ends the edit.
  await userEvent.keyboard('{Control>}{End}{/Control}{Enter}three')
  await expect.poll(() => service.asset.description, WAIT).toBe('one\ntwo\nthree')
  // The autosave has already stored three lines, so Escape must return to the text from the start
  // of the edit and have that saved again, not merely drop unsaved input.
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('button', { name: '编辑策略描述' })).toHaveFocus()
  await expect.poll(() => service.asset.description, WAIT).toBe('one\ntwo')
})

// Holds each request in turn and types during it. The autosave must stay back until the run has
// been answered, or the run would meet code that the user had not pressed it for.
test('a run takes the document as it was at the press, and what is typed later is saved after its start', async () => {
  const steps: string[] = []
  const waiting: (() => void)[] = []
  // Notes the request and keeps it pending until the test calls the matching entry of `waiting`.
  const step = (name: string) => {
    steps.push(name)
    return new Promise<void>((resolve) => waiting.push(resolve))
  }
  vi.spyOn(strategiesApi, 'run').mockImplementation(async (_, { expected_source_revision }) => {
    // Reads the service's code when the run arrives, which proves that nothing typed later was
    // saved before it.
    await step(`run ${expected_source_revision} ${service.asset.code}`)
    throw failure(503)
  })
  const service = showStrategy({ market: 'etf' })
  // Taken before the method is replaced, since the replacement still has to write to the fake
  // asset.
  const write = service.saveSource.getMockImplementation()!
  service.saveSource.mockImplementation(async (id, change) => {
    await step(`save ${change.code}`)
    return write(id, change)
  })
  vi.spyOn(strategiesApi, 'validate').mockImplementation(async () => {
    await step('validate')
    return { valid: true, diagnostics: [] }
  })
  const editor = page.getByRole('textbox', { name: '代码编辑器' })
  await expect.element(page.getByRole('button', { name: '运行回测' })).toBeEnabled()
  // What is saved now comes back unchecked. The press comes at once, before the autosave.
  service.asset.validation = { status: 'pending' }
  // Replaces the three characters of `one` in a single synchronous transaction. Going through the
  // editor view avoids the waiting of a simulated input, in which the autosave could start.
  EditorView.findFromDOM(editor.element() as HTMLElement)!.dispatch({ changes: { from: 0, to: 3, insert: 'pressed' } })
  ;(page.getByRole('button', { name: '运行回测' }).element() as HTMLElement).click()
  // `later` is typed during the save, `even later` during the validation and `latest` during the
  // run. The steps must then read: save `pressed`, validate, run with revision 2, save `latest`.
  // The first two texts never reach the service.
  for (const [at, text] of ['later', 'even later', 'latest'].entries()) {
    await expect.poll(() => waiting.length).toBe(at + 1)
    await editor.fill(text)
    // Longer than an autosave waits.
    await new Promise((resolve) => setTimeout(resolve, 1000))
    waiting[at]()
  }
  await expect.poll(() => steps, WAIT).toEqual(['save pressed', 'validate', 'run 2 pressed', 'save latest'])
})

// Covers both sides of the moment when the run is sent. Before it, the document can say for
// certain that nothing started; after it, a 503 leaves the outcome open, so the user gets a
// warning and not an error.
test('whoever leaves before a run could start is told that it did not, or that this is not known', async () => {
  const run = vi.spyOn(strategiesApi, 'run')
  const notices = () => vi.mocked(toast.error).mock.calls.map(([text]) => text)
  vi.spyOn(toast, 'error').mockReturnValue()
  const doubts = vi.spyOn(toast, 'warning').mockReturnValue()
  let answer = () => {}
  vi.spyOn(strategiesApi, 'validate').mockImplementation(
    () => new Promise((resolve) => (answer = () => resolve({ valid: true, diagnostics: [] }))),
  )
  // The status is what the service reports for the code once it is saved: `pending` makes the
  // start ask for a validation, `valid` lets it go straight to the run.
  const press = async (status: 'pending' | 'valid') => {
    const service = showStrategy({ market: 'etf' })
    const start = page.getByRole('button', { name: '运行回测' })
    await expect.element(start).toBeEnabled()
    service.asset.validation = { status }
    const editor = page.getByRole('textbox', { name: '代码编辑器' }).element() as HTMLElement
    EditorView.findFromDOM(editor)!.dispatch({ changes: { from: 0, insert: 'typed' } })
    ;(start.element() as HTMLElement).click()
  }

  await press('pending')
  await expect.poll(() => vi.mocked(strategiesApi.validate).mock.calls.length).toBe(1)
  // Unmounts the document while the validation is unanswered. The answer is positive, and still no
  // run may follow.
  cleanup()
  answer()
  await expect.poll(notices).toEqual(['运行回测“动量”：离开时代码仍在保存或校验，未开始运行。'])
  expect(run).not.toHaveBeenCalled()

  let refuse = () => {}
  run.mockImplementation(() => new Promise((_, reject) => (refuse = () => reject(failure(503)))))
  await press('valid')
  await expect.poll(() => run.mock.calls.length).toBe(1)
  cleanup()
  // Switched after the press and before the failure: the notice must be in the language of the
  // moment when it appears.
  showLocale('en')
  onTestFinished(() => showLocale('zh-CN'))
  refuse()
  const text = 'Run backtest “动量”: No confirmation arrived. Please check whether it has taken effect.'
  await expect.poll(() => doubts.mock.calls).toEqual([[text, undefined]])
})

test('a run that cannot start because its code turns out invalid is told while another tab is shown', async () => {
  const told = vi.spyOn(toast, 'error').mockReturnValue()
  let answer = () => {}
  const validate = vi
    .spyOn(strategiesApi, 'validate')
    .mockImplementation(() => new Promise((resolve) => (answer = () => resolve({ valid: false, diagnostics: [] }))))
  // Here the document stays mounted and only becomes inactive, which has to count as leaving just
  // like an unmount.
  const active = ref(true)
  const service = showStrategy({ market: 'etf' }, () => ({ active: active.value }))
  const start = page.getByRole('button', { name: '运行回测' })
  await expect.element(start).toBeEnabled()
  service.asset.validation = { status: 'pending' }
  await page.getByRole('textbox', { name: '代码编辑器' }).fill('typed')
  ;(start.element() as HTMLElement).click()
  await expect.poll(() => validate.mock.calls.length).toBe(1)
  active.value = false
  // Lets the document take in the new prop before the answer arrives; otherwise the result could
  // still be handled as if it were on screen.
  await nextTick()
  answer()
  const text = '运行回测“动量”：离开时代码仍在保存或校验，未开始运行。'
  await expect.poll(() => told.mock.calls).toEqual([[text, undefined]])
})

test('a run whose save has failed is said not to have begun, also once the automatic save succeeds', async () => {
  const run = vi.spyOn(strategiesApi, 'run')
  const service = showStrategy({ market: 'etf' })
  // Only the first save fails. The next automatic one gets through, as the code on the service
  // shows below.
  service.saveSource.mockRejectedValueOnce(failure(503))
  const start = page.getByRole('button', { name: '运行回测' })
  await expect.element(start).toBeEnabled()
  const editor = page.getByRole('textbox', { name: '代码编辑器' })
  await editor.fill('typed')
  ;(start.element() as HTMLElement).click()
  const notice = page.getByText('因保存失败，未开始运行。')
  await expect.element(notice).toBeVisible()
  expect(service.asset.code).toBe('typed')
  // The text is saved by now, so there is nothing to retry. The notice must stay all the same,
  // because the run that was pressed for did not begin, and it goes only with the next edit.
  await expect.element(page.getByRole('button', { name: '重试' })).not.toBeInTheDocument()
  await editor.fill('typed again')
  await expect.element(notice).not.toBeInTheDocument()
  expect(run).not.toHaveBeenCalled()
})

test('a run that fails while another tab is shown is told there', async () => {
  const told = vi.spyOn(toast, 'error').mockReturnValue()
  let refuse = () => {}
  const run = vi
    .spyOn(strategiesApi, 'run')
    .mockImplementation(() => new Promise((_, reject) => (refuse = () => reject(failure(422)))))
  // The run is already sent when the tab changes. A 422 is a definite refusal, so it is told as an
  // error, in contrast to the 503 above, which leaves a doubt.
  const active = ref(true)
  showStrategy({ market: 'etf' }, () => ({ active: active.value }))
  await page.getByRole('button', { name: '运行回测' }).click()
  await expect.poll(() => run.mock.calls.length).toBe(1)
  active.value = false
  await nextTick()
  refuse()
  await expect.poll(() => told.mock.calls).toEqual([['运行回测“动量”：HTTP 422', undefined]])
})

test('a start goes on when its document closes, and is repeated only as long as its run is unknown', async () => {
  vi.spyOn(toast, 'warning').mockReturnValue()
  // Each entry settles one start: with an id it succeeds, without one the response is lost and the
  // start remains unconfirmed.
  const answers: ((runId?: string) => void)[] = []
  const run = vi
    .spyOn(strategiesApi, 'run')
    .mockImplementation(
      () =>
        new Promise((resolve, reject) =>
          answers.push((run_id) => (run_id ? resolve({ run_id, status: 'failed' }) : reject(failure(0)))),
        ),
    )
  const onViewChange = vi.fn()
  const start = page.getByRole('button', { name: '运行回测' })
  // Closes the document and opens it on the given run with the code tab in front, so the run panel
  // does not report that run as seen.
  function reopen(run_id: string): void {
    cleanup()
    showStrategy(
      { market: 'etf' },
      { resource: { kind: 'strategy', id: 'a1', run_id, view_tab: 'code' }, onViewChange },
    )
  }
  // `sent` is the total number of requests so far. Waiting for it makes sure that the matching
  // entry of `answers` exists.
  const press = async (sent: number) => {
    await expect.element(start).toBeEnabled()
    await start.click()
    await expect.poll(() => answers.length).toBe(sent)
  }

  reopen('r1')
  await press(1)
  reopen('r1')
  // The pending start is known outside the closed document, so the reopened one cannot send a
  // second request beside it.
  await expect.element(page.getByRole('button', { name: '提交中…' })).toBeDisabled()
  answers[0]()
  await expect.element(page.getByText('未收到确认，请核对是否生效。')).toBeVisible()

  // The first response was lost, so this press repeats the same request. Its answer arrives while
  // no document is open, and the next one to open has to pass r2 on to the host.
  await press(2)
  cleanup()
  answers[1]('r2')
  reopen('r1')
  await expect.poll(() => onViewChange.mock.lastCall).toEqual(['analyses', 'r2'])

  // Its response is lost, too, and the document selects the run, but the user has not looked at it.
  reopen('r2')
  await press(3)
  answers[2]()
  reopen('r3')
  await press(4)
  answers[3]('r3')
  await expect.poll(() => onViewChange.mock.lastCall).toEqual(['analyses', 'r3'])

  reopen('r3')
  await press(5)
  answers[4]()
  reopen('r4')
  // Opening the backtest tab makes the panel report r4, so the user has now seen this run.
  await page.getByRole('tab', { name: '策略回测' }).click()
  await page.getByRole('tab', { name: '参数设置' }).click()
  await press(6)
  // The repeated request returns r4, which is already known and so cannot be what the user pressed
  // for. The document then sends a seventh request by itself, under a new id.
  answers[5]('r4')
  await expect.poll(() => answers.length).toBe(7)
  answers[6]('r5')
  await expect.poll(() => onViewChange.mock.lastCall).toEqual(['analyses', 'r5'])
  const ids = run.mock.calls.map(([, { request_id }]) => request_id)
  // Replaces each id by the position of its first use, so equal numbers mean a repeated request.
  // Presses 1 and 2, 3 and 4, and 5 and 6 share an id; the seventh has its own.
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 2, 2, 4, 4, 6])
})

test('the host learns of a run also when it starts after the user has gone on', async () => {
  countPresses()
  const onViewChange = vi.fn()
  let answer = () => {}
  const run = vi
    .spyOn(strategiesApi, 'run')
    .mockImplementation(() => new Promise((resolve) => (answer = () => resolve({ run_id: 'r2' }))))
  const resource = { kind: 'strategy', id: 'a1', run_id: 'r1', view_tab: 'code' } as const
  showStrategy({ market: 'etf' }, { resource, onViewChange })
  await page.getByRole('button', { name: '运行回测' }).click()
  await expect.poll(() => run.mock.calls.length).toBe(1)
  // This press after the start shows that the user is busy elsewhere. The host is therefore told
  // of r2 with the view still at `code`, not sent to `analyses`.
  await page.getByRole('button', { name: '编辑策略名称' }).click()
  // The history now lists r2 as ended, which lets the start button become available again although
  // the panel is hidden.
  vi.mocked(strategiesApi.backtests).mockResolvedValue({ runs: [{ run_id: 'r2', status: 'succeeded' }] })
  answer()
  await expect.poll(() => onViewChange.mock.calls).toEqual([['code', 'r2']])
  // The hidden run panel does not follow it to its end.
  await expect.element(page.getByRole('button', { name: '运行回测' })).toBeEnabled()
})

test('a document takes no edits and no run until the parameters of a tuning have arrived, also once reopened', async () => {
  // The work is found by kind and asset id and outlives the document, so the flag has to be reset
  // even when the test fails.
  const work = tuningWorkOf('strategy', 'a1')
  onTestFinished(() => {
    work.isApplying = false
  })
  work.isApplying = true
  const active = ref(true)
  const service = showStrategy({ market: 'etf' }, () => ({ active: active.value }))
  const amount = page.getByLabelText('初始资金')
  const start = page.getByRole('button', { name: '运行回测' })
  await expect.element(amount).toBeDisabled()
  await expect.element(start).toBeDisabled()

  // The user looks at another tab meanwhile.
  active.value = false
  await nextTick()
  const parameters = { backtest: { ...backtest, init_balance: 700000 } }
  // The tuning's result reaches the service while the document is inactive and does not load.
  Object.assign(service.asset, { parameters, config_revision: 2 })
  work.isApplying = false
  const read = service.getSource.getMockImplementation()!
  let answer = () => {}
  const answered = new Promise<void>((resolve) => (answer = resolve))
  // Holds the read that follows the return to the tab. The tuning is over by then, but the form
  // still has the old amount and must stay locked until the new one is there.
  service.getSource.mockImplementation((id) => answered.then(() => read(id)))
  active.value = true
  await nextTick()
  await expect.element(amount).toBeDisabled()
  answer()
  await expect.element(amount).toBeEnabled()
  // Checked at once and not polled: a field that was enabled with 500000 and corrected afterwards
  // would fail here.
  expect((amount.element() as HTMLInputElement).value).toBe('700000')
  await expect.element(start).toBeEnabled()
})

test('Ctrl+Z takes back what a tuning has written, also if a poll is faster than the response', async () => {
  const work = tuningWorkOf('strategy', 'a1')
  onTestFinished(() => {
    work.isApplying = false
  })
  const service = showStrategy({})
  const code = page.getByRole('textbox', { name: '代码编辑器' })
  await expect.element(code).toHaveTextContent('one')
  work.isApplying = true
  service.writeSource('tuned')
  // The poll delivers the tuned code while the tuning still counts as applying. It must enter the
  // undo history all the same, so that Ctrl+Z leads back to `one`.
  window.dispatchEvent(new Event('yune-workspace-reconcile'))
  await expect.element(code).toHaveTextContent('tuned')
  work.isApplying = false
  await expect.element(code).toHaveAttribute('contenteditable', 'true')
  await code.click()
  await userEvent.keyboard('{Control>}z{/Control}')
  await expect.element(code).toHaveTextContent('one')
})

test('a draft of a deleted document can be dropped, so that the user can leave', async () => {
  const onDirtyChange = vi.fn()
  const service = showStrategy({}, { onDirtyChange })
  service.saveSource.mockRejectedValue(failure(404))
  await page.getByRole('textbox', { name: '代码编辑器' }).fill('typed')
  await page.getByRole('button', { name: '放弃草稿' }).click()
  expect(onDirtyChange).toHaveBeenLastCalledWith(true)
  await page.getByRole('dialog').getByRole('button', { name: '放弃草稿' }).click()
  // False after loading, true from typing, and false only once the user has confirmed; opening the
  // question alone changes nothing.
  expect(onDirtyChange.mock.calls.flat()).toEqual([false, true, false])
})

test('a draft that is saved while the user is asked about it is discarded all the same', async () => {
  const service = showStrategy({})
  const save = service.saveSource.getMockImplementation()!
  // The first save fails, which offers the discard button. The second is delayed by 1.5 seconds so
  // that it lands while the question is open.
  service.saveSource.mockRejectedValueOnce(failure(503)).mockImplementationOnce(async (...change) => {
    await new Promise((resolve) => setTimeout(resolve, 1500))
    return save(...change)
  })
  const code = page.getByRole('textbox', { name: '代码编辑器' })
  await code.fill('wrong')
  const discard = page.getByRole('button', { name: '放弃草稿' })
  await expect.element(discard).toBeVisible()
  await code.fill('still wrong')
  await expect.poll(() => service.saveSource.mock.calls.length).toBe(2)
  await discard.click()
  // The repeated save still carries the earlier text, not `still wrong`. Discarding must now write
  // `one` back to the service, since clearing the editor alone would leave `wrong` stored.
  await expect.poll(() => service.asset.code).toBe('wrong')
  await page.getByRole('dialog').getByRole('button', { name: '放弃草稿' }).click()
  await expect.poll(() => service.asset.code).toBe('one')
  await expect.element(code).toHaveTextContent('one')
})

test("a run's tab shows the frozen source and binding, read-only", async () => {
  // Code and binding must come from this record, not from the strategy, whose own code is `one`.
  const run = { id: 'r1', strategy_id: 'a1', code: 'frozen', parameters: { backtest }, factor_binding: null }
  vi.spyOn(strategiesApi, 'runDetail').mockResolvedValue(run)
  showStrategy({}, { savedResultOnly: true, resource: { kind: 'strategy_backtest', id: 'r1', view_tab: 'code' } })
  await expect.element(page.getByText('本次回测未绑定因子')).toBeVisible()
  await expect.element(page.getByRole('textbox', { name: '代码编辑器' })).toHaveTextContent('frozen')
  await expect.element(page.getByLabelText('滑点')).toBeDisabled()
})

test('a version is shown read-only under its number, and no form while it cannot be read', async () => {
  const version = { id: 'v1', strategy_id: 'a1', version: 7, name: '初版', code: 'saved', parameters: { backtest } }
  // The first read fails and shows the alert; the retry gets the version.
  vi.spyOn(strategiesApi, 'version').mockRejectedValueOnce(failure(503)).mockResolvedValue(version)
  showStrategy({}, { resource: { kind: 'strategy_version', id: 'v1', strategy_id: 'a1' } })
  await expect.element(page.getByRole('alert')).toHaveTextContent('HTTP 503')
  await page.getByRole('button', { name: '重试' }).click()
  await expect.element(page.getByText('V7版本')).toBeVisible()
  await expect.element(page.getByRole('textbox', { name: '代码编辑器' })).toHaveTextContent('saved')
  await expect.element(page.getByLabelText('滑点')).toBeDisabled()
})

test('after a look at a version, Ctrl+Z takes back what was typed before', async () => {
  const version = { id: 'v1', strategy_id: 'a1', version: 7, code: 'saved' }
  vi.spyOn(strategiesApi, 'version').mockResolvedValue(version)
  const resource = ref<DocumentProps['resource']>({ kind: 'strategy', id: 'a1' })
  showStrategy({}, () => ({ resource: resource.value }))
  const editor = page.getByRole('textbox', { name: '代码编辑器' })
  await editor.click()
  await userEvent.keyboard('!')
  resource.value = { kind: 'strategy_version', id: 'v1', strategy_id: 'a1' }
  await expect.element(editor).toHaveTextContent('saved')
  resource.value = { kind: 'strategy', id: 'a1' }
  await expect.element(editor).toHaveTextContent('one!')
  await editor.click()
  // Control stays down for two undos, one more than was typed. The second must neither bring back
  // the version's text nor empty the editor. The anchored pattern is needed because plain text
  // would also match `one!`.
  await userEvent.keyboard('{Control>}zz{/Control}')
  await expect.element(editor).toHaveTextContent(/^one$/)
})

test('a run locks the code only after the composition that it meets', async () => {
  const readOnly = ref(false)
  showStrategy({}, () => ({ readOnly: readOnly.value }))
  const editor = page.getByRole('textbox', { name: '代码编辑器' })
  await editor.click()
  const input = cdp() as unknown as { send(method: string, parameters: object): Promise<void> }
  // Starts a real input method composition through the browser's debugging protocol, which
  // simulated key presses cannot do.
  await input.send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 })
  // Locking at once would break off the composition. The lock has to wait until the text is
  // committed, and `你` must be kept.
  readOnly.value = true
  await nextTick()
  await input.send('Input.insertText', { text: '你' })
  await expect.element(editor).toHaveAttribute('contenteditable', 'false')
  await expect.element(editor).toHaveTextContent(/^one你$/)
})

test('a failed draft keeps what has arrived', async () => {
  // The draft has no `code`, only the text of its diff, so that is what the editor must show.
  showStrategy({}, { resource: { kind: 'strategy_draft', id: 'd1', phase: 'failed', diff: { newText: 'partial' } } })
  await expect.element(page.getByRole('alert')).toHaveTextContent('草稿生成失败，已保留收到的内容。')
  await expect.element(page.getByRole('textbox', { name: '代码编辑器' })).toHaveTextContent('partial')
})
