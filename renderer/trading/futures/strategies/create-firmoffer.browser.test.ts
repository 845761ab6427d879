/*
 * Opens the dialog on a stored strategy and saves it twice, first with a refusal from the server
 * and then with success. Only the API methods are replaced, so the test covers the way from the
 * loaded record through the form to the request and the close event.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { firmofferApi, futureAccountApi, workflowApi } from '@/renderer/trading/api/futures-api'
import CreateFirmoffer from './CreateFirmoffer.vue'

test('a refused save keeps the input and shows the reason', async () => {
  vi.spyOn(futureAccountApi, 'getFutureAccountOptions').mockResolvedValue({
    code: 0,
    data: [{ accountId: '88120037', accountName: '主力账户' }],
  })
  vi.spyOn(workflowApi, 'getWorkflowList').mockResolvedValue({
    code: 0,
    data: [{ id: 'wf-1', name: '金银比', workflowType: 'agent' }],
  })
  vi.spyOn(firmofferApi, 'getFirmofferDetailInfo').mockResolvedValue({
    code: 0,
    data: { futureAccount: '88120037', strategyId: 'wf-1', name: '对冲', workflowType: 'Agent' } as never,
  })
  const save = vi.spyOn(firmofferApi, 'alterFirmoffer').mockResolvedValue({ code: 1, message: '请先停止实盘运行' })
  const events = { 'onDialog-close': vi.fn(), onSaved: vi.fn() }
  render(CreateFirmoffer, { props: { mode: 'alter', strategyId: 12, known: [], ...events } })

  const name = page.getByLabelText('实盘名称')
  // The stored name and the workflow's label show that loading is over. Text typed earlier might
  // be overwritten by the loaded record.
  await expect.element(name).toHaveValue('对冲')
  await expect.element(page.getByRole('combobox', { name: '选择策略' })).toHaveTextContent('金银比')
  await name.fill('对冲二号')
  await page.getByRole('button', { name: '保存' }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('请先停止实盘运行')
  await expect.element(name).toHaveValue('对冲二号')
  // The alert is already visible, so the refusal has been handled and a wrong close would have
  // happened by now.
  expect(events['onDialog-close']).not.toHaveBeenCalled()

  save.mockResolvedValue({ code: 0 })
  await page.getByRole('button', { name: '保存' }).click()
  await expect.poll(() => events['onDialog-close'].mock.calls.length).toBe(1)
  // `id` is the live strategy being altered, while `strategyId` is the workflow it runs.
  expect(save).toHaveBeenLastCalledWith(expect.objectContaining({ id: 12, name: '对冲二号', strategyId: 'wf-1' }))
})
