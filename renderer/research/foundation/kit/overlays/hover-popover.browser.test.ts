import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { h } from 'vue'
import { renderInResearch } from '../testing/helpers'
import { useHoverPopover } from './use-hover-popover'

test('a tap opens the popover, and the next one closes it', async () => {
  renderInResearch(() => {
    const { open, changeOpen, onFocus, hoverMove, hoverLeave, pointerDown } = useHoverPopover({ closeDelay: 0 })
    const listeners = { onFocus, onPointermove: hoverMove, onPointerleave: hoverLeave, onPointerdown: pointerDown }
    return () => [
      h('button', '别处'),
      h('button', { ...listeners, 'aria-expanded': open.value, onClick: () => changeOpen(!open.value) }, '运行详情'),
    ]
  })
  await page.getByRole('button', { name: '别处' }).click()
  const trigger = page.getByRole('button', { name: '运行详情' })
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
