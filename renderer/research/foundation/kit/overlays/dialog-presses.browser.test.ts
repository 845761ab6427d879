/*
 * Runs one set of press tests against two dialog implementations, which must agree on which
 * presses count. A button and a table row both open the dialog, and its confirm button takes the
 * focus, so the tail of the opening press can land on something that reacts. The state of the open
 * ref and the number of confirm calls show whether it did.
 */
import { describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref, type VNode } from 'vue'
import DialogLayout from '@/renderer/ui/overlays/DialogLayout.vue'
import { setWindowFocus } from '@/renderer/utils/testing/window-focus'
import { Dialog } from '..'
import { renderInResearch } from '../testing/helpers'

type RenderDialog = (open: boolean, close: () => void, action: () => VNode) => VNode | false

/**
 * The first dialog is mounted just while open, the second stays mounted and receives the state as
 * a prop. Both are wired so that a close request sets the ref to false.
 */
const DIALOGS: [string, RenderDialog][] = [
  ['trading', (open, close, buttons) => open && h(DialogLayout, { onBackdropPress: close }, { buttons })],
  ['research', (open, close, footer) => h(Dialog, { open, onOpenChange: close }, { footer })],
]

describe.each(DIALOGS)('the %s dialog', (_side, renderDialog) => {
  function setUp() {
    const open = ref(false)
    const onConfirm = vi.fn()
    const action = () => h('button', { autofocus: true, onClick: onConfirm }, '确认')
    // Openers can just set the ref to true, so a false value comes from the dialog asking to
    // close.
    const onClick = () => (open.value = true)
    renderInResearch(() => () => [
      h('button', { onClick }, '断开'),
      h('table', h('tr', { onClick, tabindex: 0 }, h('td', '第 1 组'))),
      renderDialog(open.value, () => (open.value = false), action),
    ])
    return { open, onConfirm }
  }
  const button = (name: string) => page.getByRole('button', { name })

  test('is not confirmed by the held Enter that opened it; a new one confirms once', async () => {
    const { onConfirm } = setUp()
    button('断开').element().focus()
    // Ten keydowns precede one release: the first opens the dialog, and repeats that follow the
    // move of focus reach the confirm button.
    await userEvent.keyboard('{Enter>10/}')
    await expect.element(button('确认')).toHaveFocus()
    expect(onConfirm).not.toHaveBeenCalled()
    // A fresh press counts, but its two repeats must not confirm again.
    await userEvent.keyboard('{Enter>3/}')
    expect(onConfirm).toHaveBeenCalledTimes(1)
  })

  test('stays open after a double click on its opener, and a double click confirms once', async () => {
    const { open, onConfirm } = setUp()
    // The second click of the pair can fall on the dialog that the first one opened, and must not
    // be taken for a press on the backdrop.
    await button('断开').dblClick({ delay: 30 })
    expect(open.value).toBe(true)
    await button('确认').dblClick()
    expect(onConfirm).toHaveBeenCalledTimes(1)
  })

  test('stays open when a press on the dimmed page only brings the window to the front', async () => {
    const { open } = setUp()
    open.value = true
    await expect.element(button('确认')).toBeVisible()
    // The selector matches the backdrop of either dialog; a point near its corner lies beside the
    // dialog itself.
    const pressBeside = () =>
      userEvent.click(document.querySelector('.dialog-mask, [data-ui="dialog-backdrop"]')!, {
        position: { x: 5, y: 5 },
      })
    // While the window is out of focus, a press serves to bring it forward, so the dialog ignores
    // it.
    await setWindowFocus(false)
    await pressBeside()
    expect(open.value).toBe(true)
    // After a pause the same press counts as a real one and closes the dialog.
    await new Promise((resolve) => setTimeout(resolve, 150))
    await pressBeside()
    expect(open.value).toBe(false)
  })

  test('stays open after a double click on the table row that opens it', async () => {
    const { open } = setUp()
    // The row is no button, so this covers an opener of another kind.
    await page.getByRole('cell', { name: '第 1 组' }).dblClick({ delay: 30 })
    expect(open.value).toBe(true)
  })
})
