/*
 * Mounts the confirmation dialog in a browser under a fake clock and tests when its buttons work,
 * when it can be closed and when it reports a passed deadline. `open` renders it with spies for
 * its events, and `pass` moves the clock. The tests swap the group by rendering again with new
 * props, as a parent would.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-vue'
import { setWindowFocus } from '@/renderer/utils/testing/window-focus'
import TradeConfirmationDialog from './TradeConfirmationDialog.vue'

const START = Date.parse('2026-01-05T06:00:00Z')
/**
 * The deadline is given in seconds from `START`, not from the current fake time: -1 has already
 * passed, and null means no deadline.
 */
const group = (tradeGroupId: number, seconds: number | null) => ({
  tradeGroupId,
  futureAccount: '88120037',
  accountId: '',
  productStrategyId: 12,
  productStrategyName: '',
  createdAt: '2026-01-05T06:00:00Z',
  confirmExpiresAt: seconds === null ? null : new Date(START + seconds * 1000).toISOString(),
  orders: [],
})

beforeEach(() => void vi.useFakeTimers({ now: START }))
afterEach(() => void vi.useRealTimers())

function open(tradeGroup: ReturnType<typeof group>) {
  const events = { onConfirm: vi.fn(), onReject: vi.fn(), onNext: vi.fn(), onExpired: vi.fn(), onLeave: vi.fn() }
  const dialog = render(TradeConfirmationDialog, {
    props: {
      tradeGroup,
      tradeGroupIndex: 0,
      tradeGroupCount: 2,
      highlightToken: 0,
      submitting: false,
      submitAction: '',
      ...events,
    },
  })
  const pass = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms)
    // Awaited after the timers, so that the assertions see the DOM with the changes that these
    // caused.
    await dialog.rerender({})
  }
  return { ...events, dialog, pass }
}
/**
 * Matches part of the text, because the reject button also carries the countdown.
 */
const button = (text: string) =>
  [...document.querySelectorAll('button')].find((candidate) => candidate.textContent.includes(text))!

test('a group that appears by itself is locked for half a second', async () => {
  const { dialog, pass, onConfirm, onNext } = open(group(1, null))
  button('确认并继续').click()
  expect(onConfirm).not.toHaveBeenCalled()
  await pass(500)
  button('确认并继续').click()
  expect(onConfirm).toHaveBeenCalledTimes(1)

  await dialog.rerender({ tradeGroup: group(2, null) })
  // Tests the edge of the lock: a click after 499 ms is ignored, and one more millisecond enables
  // the button.
  await pass(499)
  button('确认并继续').click()
  expect(onConfirm).toHaveBeenCalledTimes(1)
  await pass(1)
  expect(button('确认并继续').disabled).toBe(false)

  // The dialog only asks for the next group, so the spy must supply it. A group that the user
  // asked for is enabled without the wait.
  onNext.mockImplementation(() => void dialog.rerender({ tradeGroup: group(3, null) }))
  button('›').click()
  await pass(0)
  expect(button('确认并继续').disabled).toBe(false)
})

test('a group that took the place of another behind the window is locked until the user has come back to it', async () => {
  const { dialog, pass, onConfirm } = open(group(1, null))
  await pass(500)
  await setWindowFocus(false)
  await dialog.rerender({ tradeGroup: group(2, null) })
  // A whole minute behind the window does not use up the lock; the half second counts from the
  // return of focus.
  await pass(60_000)
  await setWindowFocus(true)
  button('确认并继续').click()
  expect(onConfirm).not.toHaveBeenCalled()
  expect(document.querySelector('.highlighted')).not.toBeNull()
  await pass(500)
  button('确认并继续').click()
  expect(onConfirm).toHaveBeenCalledTimes(1)
})

test('only an expired group can be closed without a decision', async () => {
  const { dialog, onLeave } = open(group(1, 90))
  const pressEscape = () =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  // This press must have no effect. The two calls expected at the end come from the second press
  // and the click on the close button, both after the group has expired.
  pressEscape()
  expect(document.querySelector('[aria-label=关闭弹窗]')).toBeNull()
  await dialog.rerender({ tradeGroup: group(2, -1) })
  pressEscape()
  document.querySelector<HTMLElement>('[aria-label=关闭弹窗]')!.click()
  expect(onLeave).toHaveBeenCalledTimes(2)
})

test('a deadline that passes is reported once; a group that came too late is not', async () => {
  const { dialog, pass, onExpired } = open(group(1, 61))
  expect(button('拒绝本组').textContent).toContain('拒绝本组 (1m1s)')
  await pass(61_000)
  expect(button('拒绝本组').textContent).toContain('(0s)')
  expect(button('已超时').disabled).toBe(true)
  // The clock runs on past the deadline to show that later ticks do not report it again.
  await pass(3_000)
  expect(onExpired).toHaveBeenCalledTimes(1)

  await dialog.rerender({ tradeGroup: group(2, 90) })
  // The clock stands 64 seconds after `START`, so group 2 still has 26 seconds, while group 3
  // expired 54 seconds before it appeared.
  await dialog.rerender({ tradeGroup: group(3, 10) })
  await pass(2_000)
  expect(button('已超时').disabled).toBe(true)
  // A new object with the same id, as a poll brings, must not cause a report either.
  await dialog.rerender({ tradeGroup: group(3, 10) })
  expect(onExpired).toHaveBeenCalledTimes(1)
})
