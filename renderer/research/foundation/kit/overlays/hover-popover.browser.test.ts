/*
 * Wires the hover popover's handlers to a plain button and paragraph, as a component would, and
 * reads the state from the button's aria-expanded. Touch input is dispatched by hand, because the
 * order of its events matters; the mouse is moved for real.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, mergeProps } from 'vue'
import { renderInResearch } from '../testing/helpers'
import { useHoverPopover } from './use-hover-popover'

const trigger = page.getByRole('button', { name: '运行详情' })

function showPopover() {
  renderInResearch(() => {
    const popover = useHoverPopover({ closeDelay: 0 })
    const { open, changeOpen, onFocus, hoverListeners, hoverLeave, pointerDown, contentEnter } = popover
    // Where two sources define the same handler, mergeProps keeps both; spreading would let the
    // later one replace the earlier.
    const listeners = mergeProps(hoverListeners, { onFocus, onPointerleave: hoverLeave, onPointerdown: pointerDown })
    return () => [
      h('button', '别处'),
      h('button', { ...listeners, 'aria-expanded': open.value, onClick: () => changeOpen(!open.value) }, '运行详情'),
      open.value && h('p', { onPointerenter: contentEnter, onClick: () => changeOpen(false) }, '用时 3 秒'),
    ]
  })
}

test('a tap opens the popover, and the next one closes it', async () => {
  showPopover()
  await page.getByRole('button', { name: '别处' }).click()
  // The click toggles the state. If the focus before it had already opened the popover, the click
  // would close it again and the first round would fail.
  for (const isOpen of ['true', 'false', 'true']) {
    const button = trigger.element() as HTMLElement
    // In the order of a real tap: its focus comes after the finger has gone.
    for (const type of ['pointerdown', 'pointerup']) {
      button.dispatchEvent(new PointerEvent(type, { pointerType: 'touch', bubbles: true }))
    }
    button.focus()
    button.click()
    await expect.element(trigger).toHaveAttribute('aria-expanded', isOpen)
  }
})

test('the popover opens again for a pointer that was inside when it closed', async () => {
  showPopover()
  await trigger.hover()
  // The click closes the popover and removes the paragraph from under the pointer. The paragraph
  // reports entering but not leaving, so a remembered "inside" must not block the next opening.
  await userEvent.click(page.getByText('用时 3 秒'))
  // Waiting for the closed state ensures that the next hover is what opens the popover.
  await expect.element(trigger).toHaveAttribute('aria-expanded', 'false')
  await trigger.hover()
  await expect.element(trigger).toHaveAttribute('aria-expanded', 'true')
})
