/*
 * Mounts real tooltips in a browser and checks when their popup is in the document: on hover, on
 * keyboard focus, after the trigger is replaced, and in tap mode. `popup` looks the element up
 * anew at each call, so the polls with `vi.waitFor` see it come and go. Polling is needed because
 * opening is delayed and Vue updates the DOM asynchronously.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import { Button, Tooltip } from '..'
import { renderInResearch } from '../testing/helpers'

const popup = () => document.querySelector('[data-ui="tooltip-popup"]')
const trigger = page.getByRole('button', { name: '说明' })

test('hover and focus open a tooltip after a delay; without content there is none', async () => {
  const content = ref('占用保证金')
  renderInResearch(() => () => [
    h('input', { style: 'display: block; margin-bottom: 80px' }),
    h(Tooltip, { content: content.value }, { trigger: () => h(Button, () => '说明') }),
  ])
  await trigger.hover()
  expect(popup()).toBeNull()
  await vi.waitFor(() => expect(popup()?.textContent).toContain('占用保证金'))
  // The popup sits above the trigger; a precision of 0 accepts a gap less than half a pixel away
  // from 6.
  const gap = trigger.element().getBoundingClientRect().top - popup()!.getBoundingClientRect().bottom
  expect(gap).toBeCloseTo(6, 0)
  await userEvent.hover(page.getByRole('textbox'))
  await vi.waitFor(() => expect(popup()).toBeNull())

  // The click focuses the field before the button, so Tab reaches the button by keyboard. The
  // pointer stays on the field, so hovering cannot be what opens the popup.
  await userEvent.click(page.getByRole('textbox'))
  await userEvent.keyboard('{Tab}')
  await vi.waitFor(() => expect(popup()).not.toBeNull())

  content.value = ''
  await vi.waitFor(() => expect(popup()).toBeNull())
  await expect.element(trigger).toBeVisible()
})

test('a tooltip closes when its trigger is removed', async () => {
  const isRunning = ref(true)
  renderInResearch(() => () => [
    h(Tooltip, { content: '说明' }, { trigger: () => h(Button, { key: String(isRunning.value) }, () => '运行') }),
  ])
  await page.getByRole('button').hover()
  await vi.waitFor(() => expect(popup()).not.toBeNull())
  // The changed key makes Vue replace the button beneath the resting pointer.
  isRunning.value = false
  await vi.waitFor(() => expect(popup()).toBeNull())
})

test('in tap mode a touch shows the tooltip, and another one hides it', async () => {
  renderInResearch(() => () => [
    h(Tooltip, { content: '占用保证金', openOnTap: true }, { trigger: () => h(Button, () => '说明') }),
    h('p', { class: 'elsewhere' }, '别处'),
  ])
  const tap = (element: Element, pointerType = 'touch') => {
    for (const type of ['pointerdown', 'pointerup', 'click']) {
      element.dispatchEvent(new PointerEvent(type, { pointerType, bubbles: true }))
    }
  }
  const button = trigger.element()
  tap(button)
  await vi.waitFor(() => expect(popup()).not.toBeNull())
  tap(button)
  await vi.waitFor(() => expect(popup()).toBeNull())
  tap(button)
  await vi.waitFor(() => expect(popup()).not.toBeNull())
  tap(document.querySelector('.elsewhere')!)
  await vi.waitFor(() => expect(popup()).toBeNull())
  tap(button, 'mouse')
  // Absence cannot be polled: `waitFor` would pass at once, before a late popup could appear.
  await new Promise((done) => setTimeout(done, 50))
  expect(popup()).toBeNull()
})
