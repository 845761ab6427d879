/*
 * Checks in a browser when tooltips and toasts appear, how long they last and what ends them. Most
 * toast tests fake only the two timeout functions, so they move the time by hand while promises
 * work as usual, and they switch the window focus to play a user who leaves and returns. The map
 * of toasts outlives a test, so each toast test ends with it empty.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { h, nextTick, ref } from 'vue'
import AppTooltip from './AppTooltip.vue'
import { toast } from './toast'
import { toasts } from './toast-store'
import { setWindowFocus } from '@/renderer/utils/testing/window-focus'

test('a tooltip opens on focus and hover, and closes when its trigger is left', async () => {
  render(() =>
    h(AppTooltip, { title: '保证金', text: '占用金额' }, () => h('button', { style: 'margin: 77px' }, '说明')),
  )
  const trigger = page.getByRole('button')
  await userEvent.keyboard('{Tab}')
  await expect.element(trigger).toHaveAccessibleDescription(/占用金额/)
  await userEvent.keyboard('{Escape}')
  await expect.element(trigger).not.toHaveAccessibleDescription()
  await trigger.hover()
  await expect.element(page.getByText('保证金', { exact: true })).toBeVisible()
  // The button's margin of 77px keeps this corner clear of it, so the pointer really leaves the
  // trigger.
  await userEvent.hover(document.body, { position: { x: 1, y: 1 } })
  await expect.element(page.getByText('保证金', { exact: true })).not.toBeInTheDocument()
})

test('what appears under a resting pointer opens its tooltip only when the pointer moves', async () => {
  const isCovered = ref(true)
  render(() => [
    h(AppTooltip, { text: '占用金额', delayMs: 0 }, () =>
      h('button', { class: 'below', style: 'margin: 77px' }, '说明'),
    ),
    isCovered.value && h('div', { class: 'cover', style: 'position: fixed; inset: 0' }),
  ])
  // The cover fills the window from its top left corner, so the button's window coordinates also
  // serve as offsets within the cover.
  const { x, y } = document.querySelector('.below')!.getBoundingClientRect()
  const trigger = page.getByRole('button')
  await userEvent.hover(document.querySelector('.cover')!, { position: { x: x + 5, y: y + 5 } })
  // Listens before the cover goes. Waiting for this event shows that the tooltip ignored the
  // pointer's entry, not that the entry had yet to happen.
  const entered = new Promise((resolve) => trigger.element().addEventListener('pointerenter', resolve))
  isCovered.value = false
  await entered
  await new Promise((resolve) => setTimeout(resolve, 50))
  await expect.element(trigger).not.toHaveAccessibleDescription()
  await trigger.hover()
  await expect.element(trigger).toHaveAccessibleDescription('占用金额')
})

test('a repeated text extends its toast, and clicks pass through to the button below', async () => {
  const onClick = vi.fn()
  render(() => h('button', { onClick, style: 'position: fixed; inset: 0' }, '停止'))
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  toast.error('断开失败')
  toast.success('已保存')
  vi.advanceTimersByTime(2000)
  // Repeated at 2000 ms, the error now lasts until 5000, while the success still ends at 3000.
  toast.error('断开失败')
  await nextTick()
  const alerts = page.getByRole('alert').elements()
  // Setting a key that a Map already holds keeps its place, so the extended toast stays first.
  expect(alerts.map((alert) => alert.textContent)).toEqual(['断开失败', '已保存'])
  const { x, y } = alerts[0].getBoundingClientRect()
  // elementFromPoint passes over elements that take no pointer events, so it finds the button
  // under the toast.
  document.elementFromPoint(x + 5, y + 5)?.dispatchEvent(new MouseEvent('click'))
  expect(onClick).toHaveBeenCalledOnce()
  vi.advanceTimersByTime(2000)
  expect([...toasts.keys()]).toEqual(['断开失败'])
  vi.advanceTimersByTime(1000)
  expect(toasts.size).toBe(0)
})

test('a long text covers little of the page, and can be closed', async () => {
  // Ten characters 200 times make 2000, far beyond the 100 of a long text; the reading time is
  // capped at 30 seconds.
  toast.error('平仓失败：柜台拒绝。'.repeat(200))
  const alert = page.getByRole('alert')
  await expect.element(alert).toBeVisible()
  expect(alert.element().clientHeight).toBeLessThan(200)
  await alert.getByRole('button', { name: '关闭' }).click()
  expect(toasts.size).toBe(0)
})

test('an error waits for a user who is at another program, a success does not', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  toast.error('平仓失败')
  vi.advanceTimersByTime(2000)
  await setWindowFocus(false)
  toast.success('已保存')
  vi.advanceTimersByTime(60_000)
  expect([...toasts.keys()]).toEqual(['平仓失败'])
  await setWindowFocus(true)
  // After the return the error gets its full 3000 ms again, not just the 1000 that were left when
  // the user went away.
  vi.advanceTimersByTime(2900)
  expect(toasts.size).toBe(1)
  vi.advanceTimersByTime(100)
  expect(toasts.size).toBe(0)
})

test('what waited for the user ends one after another, what comes afterwards by itself', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  toast.warning('甲：平仓结果未知')
  vi.advanceTimersByTime(2000)
  await setWindowFocus(false)
  toast.error('乙：平仓失败')
  toast.warning('丙：平仓结果未知')
  vi.advanceTimersByTime(60_000)
  await setWindowFocus(true)
  vi.advanceTimersByTime(2900)
  expect(toasts.size).toBe(3)
  toast.error('丁：平仓失败')
  // Counted from the return, the three that waited end at 3000, 6000 and 9000 ms. The fourth came
  // at 2900 and ends at 5900, so the looks at 5900, 8900 and 11900 find two, one and none.
  const shown = Array.from({ length: 3 }, () => {
    vi.advanceTimersByTime(3000)
    return [...toasts.keys()].map((text) => text[0]).join('')
  })
  expect(shown).toEqual(['乙丙', '丙', ''])
})
