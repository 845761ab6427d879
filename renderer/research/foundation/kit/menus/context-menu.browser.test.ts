/*
 * Tests the context menu and the dropdown in a real browser: placement, keyboard use, focus,
 * reports of failures and the interplay with a dialog. The context menu's tests share `entries`
 * and the `Menu` component, whose button opens them at a fixed point. `chosen` is never cleared,
 * so the first test relies on running before the later one that chooses 重命名 again.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import {
  Button,
  Dialog,
  Dropdown,
  DropdownItem,
  FeedbackHost,
  NextFeedbackScope,
  useContextMenu,
  useFeedback,
  type ContextMenuEntry,
} from '..'
import { renderInResearch } from '../testing/helpers'

const chosen: string[] = []
/**
 * The disabled action would leave a trace in `chosen` if it ran; the last one rejects, for the
 * test of failures.
 */
const entries: ContextMenuEntry[] = [
  { label: '置顶', disabled: true, disabledReason: '运行中', onSelect: () => chosen.push('置顶') },
  { label: '重命名', onSelect: () => chosen.push('重命名') },
  { label: '删除', danger: true, onSelect: () => Promise.reject(new Error('x')) },
]
const item = (name: string) => page.getByRole('menuitem', { name })
const opener = page.getByRole('button', { name: '更多' })

const Menu = {
  setup() {
    const menu = useContextMenu()
    const openAt = (x: number, y: number) =>
      menu.open({ items: entries, x, y, sourceElement: opener.element() as HTMLElement })
    // With Shift the requested point lies far outside the window, otherwise inside it.
    return () =>
      h(Button, { onClick: (event: MouseEvent) => (event.shiftKey ? openAt(5000, -50) : openAt(40, 60)) }, () => '更多')
  },
}

test('the menu stays in the window, works by keyboard and restores the focus', async () => {
  renderInResearch(() => () => h(Menu))
  opener.element().dispatchEvent(new MouseEvent('click', { shiftKey: true }))
  // The first entry is disabled, so the focus starts on the second.
  await expect.element(item('重命名')).toHaveFocus()
  const box = document.querySelector('[data-ui="context-menu"]')!.getBoundingClientRect()
  // The point (5000, -50) is pulled back to 8 pixels from the right and top edges.
  expect({ fromRight: window.innerWidth - box.right, fromTop: box.top }).toEqual({ fromRight: 8, fromTop: 8 })

  await userEvent.keyboard('{ArrowDown}')
  await expect.element(item('删除')).toHaveFocus()
  // Down from the last entry goes round and skips the disabled first one, so Enter runs 重命名.
  await userEvent.keyboard('{ArrowDown}{Enter}')
  expect(chosen).toEqual(['重命名'])
  await expect.element(item('重命名')).not.toBeInTheDocument()
  await expect.element(opener).toHaveFocus()

  await opener.click()
  await expect.element(item('置顶')).toHaveAttribute('title', '运行中')
  ;(item('置顶').element() as HTMLElement).click()
  // Clicking the disabled entry neither closes the menu nor runs its action.
  await expect.element(item('置顶')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(item('置顶')).not.toBeInTheDocument()
  expect(chosen).toEqual(['重命名'])
})

test('each failing action is reported where the menu was opened', async () => {
  renderInResearch(() => {
    // The menu is rendered inside this scope, so its failures appear in the inline host beside it.
    const feedback = useFeedback('["sessions"]')
    return () => h(NextFeedbackScope, { feedback }, () => [h(FeedbackHost, { feedback, placement: 'inline' }), h(Menu)])
  })
  // The second round must add another alert, even though the error is the same.
  for (const count of [1, 2]) {
    await opener.click()
    await item('删除').click()
    await vi.waitFor(() => expect(page.getByRole('alert').elements()).toHaveLength(count))
  }
})

test('over a dialog the menu has the focus, and closing it keeps the dialog open', async () => {
  const isOpen = ref(true)
  renderInResearch(
    () => () =>
      h(Dialog, { open: isOpen.value, 'onUpdate:open': (open: boolean) => (isOpen.value = open) }, () => h(Menu)),
  )
  await opener.click()
  await expect.element(item('重命名')).toHaveFocus()
  await userEvent.keyboard('{End}')
  await expect.element(item('删除')).toHaveFocus()
  // Only the menu may react to this Escape. `isOpen` is checked at the end, after the menu has
  // been closed by key, by an outside press and by a choice.
  await userEvent.keyboard('{Escape}')
  await expect.element(opener).toHaveFocus()

  await opener.click()
  await expect.element(item('重命名')).toHaveFocus()
  document.elementFromPoint(5, 5)!.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  await expect.element(item('重命名')).not.toBeInTheDocument()

  await opener.click()
  await item('重命名').click()
  expect(isOpen.value).toBe(true)
})

test('a dropdown opens below its trigger and runs the chosen item', async () => {
  const onSelect = vi.fn()
  renderInResearch(
    () => () =>
      h(
        Dropdown,
        { trigger: '更多' },
        {
          default: () => [
            h(DropdownItem, { disabled: true, onSelect }, () => '分享'),
            h(DropdownItem, { onSelect }, () => '导出'),
          ],
        },
      ),
  )
  const trigger = opener.element()
  await opener.click()
  await expect.element(item('导出')).toBeVisible()
  const popup = document.querySelector('[data-ui="dropdown-popup"]')!.getBoundingClientRect()
  // A precision of 0 accepts a gap that differs from 4 pixels by less than half a pixel.
  expect(popup.top - trigger.getBoundingClientRect().bottom).toBeCloseTo(4, 0)
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await expect.element(item('导出')).not.toBeInTheDocument()
  // Both items share the spy, so a call from the disabled one would count too.
  expect(onSelect).toHaveBeenCalledTimes(1)
  await expect.element(opener).toHaveFocus()
})
