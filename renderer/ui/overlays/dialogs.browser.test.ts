/*
 * Checks dialogs, confirmations, a lazily loaded dialog and a menu in a browser: when they count
 * as open, where the focus goes and which keys settle them. A spy takes the place of the desktop
 * bridge and records the open state reported to it. Confirmations are put on the page by
 * confirmDialog and not by the test's render, so a test has to settle the promise, by button, key
 * or navigation, to take its dialog away. Elements that a test appends to the body are removed by
 * that test as well.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { h, ref, useId } from 'vue'
import AppMenu from './AppMenu.vue'
import { confirmDialog } from './confirm'
import DialogLayout from './DialogLayout.vue'
import { lazyDialog } from './lazy-dialog'

const updateDialogState = vi.fn()
// The bridge is looked up on the global object at each change of the count, so a stub set after
// the imports still takes effect.
vi.stubGlobal('desktopApi', { updateDialogState })
afterEach(() => void updateDialogState.mockClear())

const calls = () => updateDialogState.mock.calls.map(([open]) => open)

test('the title bar keeps its dialog colours until the last dialog has closed', async () => {
  const first = render(DialogLayout, { props: { title: '一' } })
  const second = render(DialogLayout, { props: { title: '二' } })
  await second.unmount()
  await first.unmount()
  // The count goes 1, 2, 1, 0, and each change reports whether it is above 0, so the third report
  // is still true.
  expect(calls()).toEqual([true, true, true, false])
})

test.each([
  ['确认启动', true],
  ['暂不启动', false],
])('a confirmation closed with %s counts as an open dialog until then', async (button, confirmed) => {
  const result = confirmDialog({
    title: '工作流内容已更新',
    message: '<b>是否</b>立即启动？',
    confirmText: '确认启动',
    cancelText: '暂不启动',
  })
  // Without the html option the tags have to appear as plain text.
  await expect.element(page.getByText('<b>是否</b>立即启动？')).toBeVisible()
  expect(calls()).toEqual([true])
  await page.getByRole('button', { name: button }).click()
  expect(await result).toBe(confirmed)
  expect(calls()).toEqual([true, false])
})

test('a dialog is described by what it says ahead of its first field', async () => {
  // The expected description joins the paragraph and the nested list entry with a space and stops
  // at the input.
  const content = () => [h('p', '断开 主力账户？'), h('dl', [h('dd', '2 手')]), h('input'), h('p', '可以留空')]
  render(DialogLayout, { props: { title: '断开账号' }, slots: { default: content } })
  await expect.element(page.getByRole('dialog')).toHaveAccessibleDescription('断开 主力账户？ 2 手')
})

test('a confirmation has a name of its own, whatever the page names by id', async () => {
  // confirmDialog renders a tree of its own, apart from the page's app, and Vue counts generated
  // ids from the start in each. The button here takes such an id, which the dialog's title must
  // not share, or the dialog would be named after the button.
  render({ setup: () => ({ id: useId() }), render: ({ id }: { id: string }) => h('button', { id }, '主力账户') })
  const result = confirmDialog({ title: '急停', message: '确认急停？' })
  await expect.element(page.getByRole('dialog')).toHaveAccessibleName('急停')
  await userEvent.keyboard('{Escape}')
  expect(await result).toBe(false)
})

test('Enter confirms, unless the action is destructive', async () => {
  const result = confirmDialog({ title: '启动', message: '是否立即启动？' })
  await userEvent.keyboard('{Enter}')
  expect(await result).toBe(true)
  const harmful = confirmDialog({ title: '退出', message: '确认退出？', danger: true })
  // Had Enter confirmed, the promise would already hold true; false shows that the question was
  // still open for Escape.
  await userEvent.keyboard('{Enter}{Escape}')
  expect(await harmful).toBe(false)
})

test('a question that comes late waits for an open dialog, and leaves the focus in a field until Tab', async () => {
  const open = render(DialogLayout, { props: { title: '修改实盘' } })
  const field = document.body.appendChild(document.createElement('textarea'))
  const result = confirmDialog({ title: '工作流内容已更新', message: '是否立即启动？', late: true })
  // The open dialog keeps confirmDialog in its waiting loop, so nothing of the question has been
  // rendered yet.
  expect(page.getByText('是否立即启动？').query()).toBeNull()
  await open.unmount()
  field.focus()
  await expect.element(page.getByText('是否立即启动？')).toBeVisible()
  await userEvent.keyboard('减仓{Enter}')
  // The Enter has become a line break in the field and has not confirmed the question.
  expect(field.value).toBe('减仓\n')
  // Tab moves the focus to the dialog itself and not to a button, so the Enter after it confirms
  // nothing.
  await userEvent.keyboard('{Tab}{Enter}')
  await expect.element(page.getByRole('dialog')).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  expect(await result).toBe(false)
  field.remove()
})

test('a press that was meant for the page does not confirm a question that has just come', async () => {
  const result = confirmDialog({ title: '工作流内容已更新', message: '是否立即启动？', late: true })
  // The click below is sent as soon as the question is rendered, without waiting for the button to
  // be enabled. If it confirmed, the dialog would be gone and the wait for an enabled button would
  // fail.
  const confirm = page.getByRole('button', { name: '确定' })
  ;(confirm.element() as HTMLElement).click()
  await expect.element(confirm).toBeEnabled()
  await confirm.click()
  expect(await result).toBe(true)
})

test('a dialog whose file comes late opens over none that was opened meanwhile', async () => {
  // Replaced by the promise's resolver once rendering calls the loader, so the test decides when
  // the file arrives, and must render first.
  let arrive = (_: typeof DialogLayout) => {}
  const Late = lazyDialog(() => new Promise<typeof DialogLayout>((load) => (arrive = load)))
  render({ render: () => h('div', h(Late, { title: '设置' })) })
  const open = render(DialogLayout, { props: { title: '新建账号' } })
  arrive(DialogLayout)
  // Gives the late dialog time to open wrongly; a check made at once would pass in any case.
  await new Promise((later) => setTimeout(later, 50))
  expect(page.getByRole('dialog', { name: '设置' }).query()).toBeNull()
  await open.unmount()
  await expect.element(page.getByRole('dialog', { name: '设置' })).toBeVisible()
})

test('navigating away cancels an open confirmation', async () => {
  const result = confirmDialog({ title: '确认', message: '删除？' })
  // The event is sent by hand, so the confirmation is cancelled while the test page keeps its
  // address.
  window.dispatchEvent(new HashChangeEvent('hashchange'))
  expect(await result).toBe(false)
})

test('the focus is trapped in the dialog, Escape closes it, and the focus is restored', async () => {
  const opener = document.body.appendChild(document.createElement('button'))
  opener.focus()
  const onDialogClose = vi.fn()
  const dialog = render(DialogLayout, {
    props: { 'onDialog-close': onDialogClose },
    slots: { default: () => [h('input', { id: 'first' }), h('button', { disabled: true }, '保存')] },
  })
  // The close button is recognised by its label, as it has no id.
  const focused = () => document.activeElement?.id || document.activeElement?.getAttribute('aria-label')
  const visited = []
  // Tab goes to the input, passes the disabled button, reaches the close button and wraps to the
  // input; Shift+Tab wraps back the other way.
  for (const keys of ['{Tab}', '{Tab}', '{Tab}', '{Shift>}{Tab}{/Shift}']) {
    await userEvent.keyboard(keys)
    visited.push(focused())
  }
  expect(visited).toEqual(['first', '关闭弹窗', 'first', '关闭弹窗'])
  // During text composition, Escape belongs to the input method and must not close the dialog.
  const endComposition = new KeyboardEvent('keydown', { key: 'Escape', isComposing: true, bubbles: true })
  document.activeElement!.dispatchEvent(endComposition)
  expect(onDialogClose).not.toHaveBeenCalled()
  await userEvent.keyboard('{Escape}')
  expect(onDialogClose).toHaveBeenCalledTimes(1)
  // The dialog only asks to be closed; its owner, here the test, removes it, and then the focus
  // goes back.
  await dialog.unmount()
  expect(document.activeElement).toBe(opener)
  opener.remove()
})

test('a dialog that opens below another does not take the focus', async () => {
  render(DialogLayout, { props: { title: '风险告知', above: true } })
  const above = document.activeElement
  const below = render(DialogLayout, { props: { title: '交易确认' } })
  expect(document.activeElement).toBe(above)
  // Closing the lower dialog must not move the focus either, although a closing dialog normally
  // gives it back to an earlier element.
  await below.unmount()
  expect(document.activeElement).toBe(above)
})

test('a button that disables itself leaves the focus in the dialog and gets it back', async () => {
  const isSaving = ref(false)
  const onDialogClose = vi.fn()
  render(() =>
    h(DialogLayout, { onDialogClose }, () =>
      h('button', { disabled: isSaving.value, onClick: () => (isSaving.value = true) }, '保存'),
    ),
  )
  await userEvent.keyboard('{Tab}{Enter}')
  await expect.element(page.getByText('保存')).toBeDisabled()
  // The focused button has just been disabled, so Escape arrives only if the focus has stayed
  // within the dialog.
  await userEvent.keyboard('{Escape}')
  expect(onDialogClose).toHaveBeenCalledTimes(1)
  isSaving.value = false
  await expect.element(page.getByText('保存')).toHaveFocus()
})

test('a dialog opened from a menu item gets the focus', async () => {
  // One value names what is shown, so choosing the item removes the menu and adds the dialog
  // together; the closing menu must not take the focus from the dialog.
  const shown = ref('')
  const groups = [[{ id: 'delete', text: '删除' }]]
  const List = () => [
    h('button', { onClick: () => (shown.value = 'menu') }, '更多'),
    shown.value === 'menu' && h(AppMenu, { groups, at: { x: 0, y: 0 }, onChoose: () => (shown.value = 'dialog') }),
  ]
  render(() => [h(List), shown.value === 'dialog' && h(DialogLayout, { title: '确认删除' })])
  await userEvent.keyboard('{Tab}{Enter}{ArrowDown}{Enter}')
  await expect.element(page.getByRole('dialog')).toHaveFocus()
})
