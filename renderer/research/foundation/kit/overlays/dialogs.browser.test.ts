/*
 * Exercises stacked dialogs, queued requests and notices in a real browser. The stack tests share
 * a rendered pair of dialogs, one opened from within the other, and follow it through its refs,
 * its layers and the events sent to the window. The request tests take the dialog service from a
 * component's setup and await the promises it returns. The last one follows a single notice
 * between two hosts.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { h, nextTick, ref } from 'vue'
import DialogLayout from '@/renderer/ui/overlays/DialogLayout.vue'
import {
  Button,
  Dialog,
  NextFeedbackScope,
  FeedbackHost,
  Select,
  useDialogs,
  useFeedback,
  type DialogService,
} from '..'
import { layerOf, renderInResearch } from '../testing/helpers'

/**
 * Details of the modal events in order of arrival. The array outlives a test, so it is emptied
 * before the next one.
 */
const announced: { open: boolean; count: number }[] = []
const onModal = (event: Event) => announced.push((event as CustomEvent).detail)

beforeEach(() => {
  announced.length = 0
  window.addEventListener('yune-next-modal', onModal)
})
afterEach(() => window.removeEventListener('yune-next-modal', onModal))

/** A dialog with a button that opens another over it. */
function renderStack() {
  // The refs are the source of truth: a dialog asks to change and the ref decides, so a test can
  // read them without looking at the page.
  const openings = { first: ref(false), second: ref(false) }
  const completed: boolean[] = []
  renderInResearch(() => () => [
    h(Button, { onClick: () => (openings.first.value = true) }, () => '版本'),
    h(
      Dialog,
      { open: openings.first.value, 'onUpdate:open': (open: boolean) => (openings.first.value = open), class: 'first' },
      () => [
        h(Button, { onClick: () => (openings.second.value = true) }, () => '保存'),
        h(
          Dialog,
          {
            open: openings.second.value,
            // The outer dialog is bound through its update event and this one through a callback
            // prop, so both ways are covered.
            onOpenChange: (open: boolean) => (openings.second.value = open),
            // Reports the end of a transition, later than the change of the ref.
            onOpenChangeComplete: (open: boolean) => completed.push(open),
            class: 'second',
          },
          () => h(Select, { value: 'a', options: [{ value: 'a', label: '甲' }] }),
        ),
      ],
    ),
  ])
  return { ...openings, completed }
}

const button = (name: string) => page.getByRole('button', { name })

/**
 * The select in the second dialog becomes visible last, so waiting for it covers both openings.
 */
async function openBoth() {
  await button('版本').click()
  await button('保存').click()
  await expect.element(page.getByRole('combobox')).toBeVisible()
}

test('only the topmost dialog reacts; a closing one keeps its level; the focus is restored', async () => {
  const { first, second, completed } = renderStack()
  await openBoth()
  expect({ first: layerOf('.first'), second: layerOf('.second') }).toEqual({ first: 301, second: 305 })
  await vi.waitFor(() => expect(completed).toEqual([true]))

  // The popup lies one layer above the dialog that contains it, 306 over 305. The Escape that
  // follows is used up by the popup, so the dialog stays open.
  await page.getByRole('combobox').click()
  expect(layerOf('[data-ui="select-popup"]')).toBe(306)
  await userEvent.keyboard('{Escape}')
  expect(second.value).toBe(true)

  // Dispatching the key directly lets the checks run one tick later, while the second dialog is
  // still closing.
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  await nextTick()
  expect({ first: first.value, second: second.value }).toEqual({ first: true, second: false })
  // A closing dialog no longer counts as open, though its element is still in the page.
  expect(announced.at(-1)).toEqual({ open: true, count: 1 })
  // Keeping layer 305 stops it from dropping behind the first dialog while it disappears.
  expect(layerOf('.second')).toBe(305)
  const actives = [...document.querySelectorAll<HTMLElement>('[data-ui="dialog-backdrop"]')]
  // The first backdrop becomes active again as soon as the dialog over it starts to close.
  expect(actives.map(({ dataset }) => dataset.active)).toEqual(['true', 'false'])

  await vi.waitFor(() => expect(completed).toEqual([true, false]))
  // The focus goes back to the button that opened the closed dialog, one level at a time.
  await expect.element(button('保存')).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(button('版本')).toHaveFocus()
  expect(announced.at(-1)).toEqual({ open: false, count: 0 })
})

test('a backdrop click closes one dialog at a time', async () => {
  const { first, second } = renderStack()
  await openBoth()
  // The topmost element at the corner receives the click, as it would from a user; the dialog
  // below must not react too.
  await userEvent.click(document.elementFromPoint(5, 5)!, { position: { x: 5, y: 5 } })
  await vi.waitFor(() => expect(second.value).toBe(false))
  expect(first.value).toBe(true)
})

test('the page under a dialog cannot be focused, a shell dialog above it can', async () => {
  const { first } = renderStack()
  await button('版本').click()
  await expect.element(button('保存')).toBeVisible()
  const popup = document.querySelector<HTMLElement>('.first')!
  // Going backwards from the popup itself would lead out to the page, so the focus has to return
  // to the popup.
  popup.focus()
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  await vi.waitFor(() => expect(document.activeElement).toBe(popup))

  // This dialog is rendered separately, outside the tree of the open one, whose hold on the focus
  // must not reach into it.
  const client = render(DialogLayout, { slots: { default: () => h('input', { placeholder: '备注' }) } })
  await page.getByPlaceholder('备注').fill('稍后')
  await expect.element(page.getByPlaceholder('备注')).toHaveFocus()
  await client.unmount()
  expect(first.value).toBe(true)
})

test('requests are queued, and each gets its own result', async () => {
  let dialogs!: DialogService
  // The service is obtained in setup; the component itself renders nothing, since the dialogs are
  // shown elsewhere.
  renderInResearch(() => {
    dialogs = useDialogs()
    return () => null
  })
  // All five requests are made before the first is answered, yet one popup is shown at a time.
  const removed = dialogs.confirm({ title: '删除会话', description: '近月基差', danger: true })
  const name = dialogs.prompt({ title: '重命名', defaultValue: '回测' })
  const empty = dialogs.prompt({ title: '备注' })
  const left = [dialogs.confirm({ title: '一' }), dialogs.prompt({ title: '二' })]

  await expect.element(page.getByRole('dialog', { name: '删除会话' })).toHaveAccessibleDescription('近月基差')
  expect(document.querySelectorAll('[data-ui="dialog-popup"]')).toHaveLength(1)
  await button('确认').click()
  expect(await removed).toBe(true)

  await expect.element(page.getByRole('textbox', { name: '重命名' })).toHaveFocus()
  // The caret moves behind the default text first, so the typed character is appended to it.
  await userEvent.keyboard('{End}二{Enter}')
  expect(await name).toBe('回测二')
  await expect.element(page.getByRole('textbox', { name: '备注' })).toHaveFocus()
  await button('确认').click()
  // Confirming an empty field gives an empty string, which differs from the null of a cancelled
  // prompt.
  expect(await empty).toBe('')

  // Settles both remaining requests, with false for the confirmation and null for the prompt, so
  // no caller is left waiting.
  dialogs.cancelAll()
  expect(await Promise.all(left)).toEqual([false, null])
})

test('a confirmed action runs behind the dialog, which can be left while the action hangs', async () => {
  let dialogs!: DialogService
  renderInResearch(() => {
    dialogs = useDialogs()
    return () => null
  })
  // One outcome per run: success, failure and a promise that never settles.
  const outcomes = [Promise.resolve(true), Promise.resolve(false), new Promise<boolean>(() => {})]
  const run = vi.fn(() => outcomes.shift()!)
  const ask = () => dialogs.confirm({ title: '保存修改？', action: { run, busyLabel: '正在保存…' } })
  // The answer to the request is the result of the action, not the mere fact that the user
  // confirmed.
  for (const isDone of [true, false]) {
    const asked = ask()
    await button('确认').click()
    expect(await asked).toBe(isDone)
  }
  const asked = ask()
  await button('确认').click()
  // A forced click skips the checks for whether the button can be clicked. It must not start the
  // action again, so the count below stays at three.
  await button('正在保存…').click({ force: true })
  // Cancelling answers false at once, although the action is still pending.
  await button('取消').click()
  expect(await asked).toBe(false)
  expect(run).toHaveBeenCalledTimes(3)
})

test('notices of a screen move into the dialog over it, and back', async () => {
  const isOpen = ref(false)
  renderInResearch(() => {
    // The key has the form that makeScopeKey gives for the single part "versions".
    const feedback = useFeedback('["versions"]')
    return () =>
      h(NextFeedbackScope, { feedback }, () => [
        h(FeedbackHost, { feedback, class: 'page-host' }),
        h(Button, { onClick: () => feedback.notify({ tone: 'error', message: '保存失败' }) }, () => '保存'),
        h(Dialog, { open: isOpen.value, title: '版本' }),
      ])
  })
  // An error has no timer, so the notice lasts through both moves.
  await button('保存').click()
  const notice = page.getByRole('alert')
  const isInDialog = () => !!notice.element().closest('[data-ui="dialog-popup"]')
  await expect.element(notice).toHaveTextContent('保存失败')
  expect(isInDialog()).toBe(false)

  isOpen.value = true
  await vi.waitFor(() => expect(isInDialog()).toBe(true))
  // The notice has changed hosts and is not shown in both.
  expect(notice.elements()).toHaveLength(1)
  isOpen.value = false
  await vi.waitFor(() => expect(isInDialog()).toBe(false))
  await button('关闭提示').click()
  await expect.element(notice).not.toBeInTheDocument()
})
