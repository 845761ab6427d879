/*
 * Mounts the account form in a real browser with its API calls replaced by spies, and checks what
 * the user gets to see. The cases cover a save that outlasts the dialog, a broker list that fails
 * on its first read, and an account number typed through an input method. Each test sets its spies
 * before it renders, because the form starts reading as it opens.
 */
import { expect, test, vi } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import type { ApiEnvelope } from '@/common/envelope'
import { brokerApi, futureAccountApi } from '@/renderer/trading/api/futures-api'
import { toast } from '@/renderer/ui/overlays/toast'
import CreateOrAlterFutureAccount from './CreateOrAlterFutureAccount.vue'

// Vitest hoists this above the imports, so the form gets these spies too. They have only error and
// success; any other toast method would be undefined here.
vi.mock('@/renderer/ui/overlays/toast', () => ({ toast: { error: vi.fn(), success: vi.fn() } }))

const stored = {
  accountId: '88120037',
  password: 'secret',
  accountName: '主力',
  companyName: '东港期货',
  brokerId: '6090',
  tradeServerUrl: 'tcp://10.0.0.1:41205',
  marketServerUrl: 'tcp://10.0.0.1:41213',
  authCode: 'code',
}

// The promise runs its callback at once, so respond is already the real resolver when the save is
// pressed. Until the test calls it, the save stays pending.
test('the form can be cancelled while a save hangs, and a late failure is still reported', async () => {
  vi.spyOn(brokerApi, 'getBrokerList').mockResolvedValue({ code: 0, data: [] })
  vi.spyOn(futureAccountApi, 'getFutureAccountDetailInfo').mockResolvedValue({ code: 0, data: stored })
  let respond = (_response: ApiEnvelope) => {}
  vi.spyOn(futureAccountApi, 'alterFutureAccount').mockReturnValue(new Promise((resolve) => (respond = resolve)))
  // The test plays the parent: it unmounts the form when the form asks to be closed. The answer
  // therefore arrives after the form has gone, and the toast is the one place left to report it.
  const form = render(CreateOrAlterFutureAccount, {
    props: {
      mode: 'alter',
      accountId: stored.accountId,
      onSaved: () => undefined,
      'onDialog-close': () => void form.unmount(),
    },
  })

  await page.getByRole('button', { name: '保存' }).click()
  await expect.element(page.getByRole('button', { name: '保存中…' })).toBeVisible()
  await page.getByRole('button', { name: '取消' }).click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  respond({ code: 1, message: '柜台繁忙' })
  // The toast follows some promise steps after the answer, so the check is repeated until it
  // holds. Its text joins the stored account name, the failed action and the message of the
  // response.
  await vi.waitFor(() => expect(toast.error).toHaveBeenCalledExactlyOnceWith('主力：修改期货账号失败，柜台繁忙'))
})

test('a stored account is not filled in without the list of brokers, which would make its broker an unlisted one', async () => {
  // The broker ID equals that of the stored account, which is how the form can find its broker
  // once the list is there.
  const listed = { brokerCode: 'DG', companyName: '东港期货', brokerId: '6090', servers: [] } as never
  vi.spyOn(futureAccountApi, 'getFutureAccountDetailInfo').mockResolvedValue({ code: 0, data: stored })
  // The first read fails and later ones succeed, so it takes the retry button to get the list.
  vi.spyOn(brokerApi, 'getBrokerList')
    .mockResolvedValueOnce({ code: 1, message: '期货公司服务维护中' })
    .mockResolvedValue({ code: 0, data: [listed] })
  render(CreateOrAlterFutureAccount, {
    props: { mode: 'alter', accountId: stored.accountId, onSaved: () => undefined },
  })
  await expect.element(page.getByRole('alert')).toHaveTextContent('期货公司服务维护中')
  await expect.element(page.getByRole('button', { name: '保存' })).toBeDisabled()
  await page.getByRole('button', { name: '重试' }).click()
  await expect.element(page.getByRole('combobox', { name: '期货公司' })).toHaveTextContent('东港期货')
})

test('an account number loses its spaces, but not while an input method writes it', async () => {
  vi.spyOn(brokerApi, 'getBrokerList').mockResolvedValue({ code: 0, data: [] })
  render(CreateOrAlterFutureAccount, { props: { onSaved: () => undefined } })
  const field = page.getByPlaceholder('请输入交易账号')
  await field.click()
  // The browser's own protocol plays the input method.
  const input = cdp() as unknown as { send: (method: string, parameters: object) => Promise<void> }
  // Each step sends the whole text composed so far, not just the new key, with the caret at its
  // end. The text stays provisional until insertText commits it, and a form that removed spaces
  // before then would disturb the composition.
  for (const text of ['8', '8 8', '8 8 1']) {
    await input.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  }
  await input.send('Input.insertText', { text: '8812 0037' })
  await userEvent.keyboard('{Tab}')
  await expect.element(field).toHaveValue('88120037')
})
