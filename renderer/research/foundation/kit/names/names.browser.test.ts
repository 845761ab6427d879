/*
 * Mounts names in boxes of fixed width in a real browser and checks, through three data attributes
 * on the sliding viewport, whether text is cut off, which side fades and whether it is moving.
 * Hover and focus go through real input, and since a slide takes time, its end state is polled.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h } from 'vue'
import { OverflowName, SessionLabel } from '..'
import { renderInResearch } from '../testing/helpers'

const text = '宽基 ETF 趋势跟踪'
/**
 * The result reads "overflow fade moving"; "true left false" is a cut-off text that has slid to
 * its end and stopped.
 */
const marks = (selector: string) => {
  const { overflow, fade, moving } = document.querySelector<HTMLElement>(`${selector} .yune-sliding-viewport`)!.dataset
  return `${overflow} ${fade} ${moving}`
}

test('a name slides into view while its row is hovered or focused, and back', async () => {
  const row = (className: string, width: number, props = {}) =>
    h('div', { class: className, 'data-overflow-name-row': '' }, [
      h('button', { style: 'display: block' }, className),
      h('div', { style: `width: ${width}px` }, h(OverflowName, { text, showTooltip: false, ...props })),
    ])
  renderInResearch(() => () => [
    row('long', 100),
    row('short', 300),
    row('bounded', 300, { maxCharacters: 20, lazy: false }),
  ])
  // The long name does not fit 100 pixels, yet it reports no overflow, because nothing is measured
  // before the first reveal.
  expect(marks('.long')).toBe('false none false')

  await userEvent.hover(page.getByRole('button', { name: 'long' }))
  await vi.waitFor(() => expect(marks('.long')).toBe('true left false'), { timeout: 5000 })
  await userEvent.hover(page.getByRole('button', { name: 'short' }))
  // Hovering another row ends the first hover, so the text slides back; the overflow found earlier
  // stays marked.
  await vi.waitFor(() => expect(marks('.long')).toBe('true right false'), { timeout: 5000 })
  expect(marks('.short')).toBe('false none false')
  expect(marks('.bounded')).toBe('false none false')

  // Tab focuses the button in the first row while the pointer still rests on the second, so this
  // reveal comes from keyboard focus alone.
  await userEvent.keyboard('{Tab}')
  await vi.waitFor(() => expect(marks('.long')).toBe('true left false'), { timeout: 5000 })
})

test('an active label scrolls, an idle one shows that it is truncated', async () => {
  renderInResearch(
    () => () =>
      [true, false].map((active) =>
        h('div', { class: active ? 'active' : 'idle', style: 'width: 100px' }, h(SessionLabel, { text, active })),
      ),
  )
  await vi.waitFor(() => expect(marks('.active')).toBe('true both true'), { timeout: 5000 })
  expect(marks('.idle')).toBe('true right false')
})
