/*
 * Drives the resize handle and the pane divider in a real browser with keys and pointer events.
 * Each test keeps the size in a ref that the change callback writes and the next render reads, so
 * later steps start from the result of earlier ones.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, nextTick, ref } from 'vue'
import { renderInResearch } from '../testing/helpers'
import { DEFAULT_PANE_RATIOS } from './pane-ratios'
import WorkspacePaneDivider from './WorkspacePaneDivider.vue'
import WorkspaceResizeHandle from './WorkspaceResizeHandle.vue'

const separator = () => page.getByRole('separator').element() as HTMLElement

async function press(key: string): Promise<void> {
  separator().focus()
  await userEvent.keyboard(`{${key}}`)
}

/**
 * The press happens at coordinate 0, so the given position is also the distance moved. The move of
 * pointer 8 must be ignored; otherwise its 999 would show in the result.
 */
async function drag(by: { clientX?: number; clientY?: number }): Promise<void> {
  separator().dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, pointerId: 7 }))
  window.dispatchEvent(new PointerEvent('pointermove', { pointerId: 7, ...by }))
  window.dispatchEvent(new PointerEvent('pointermove', { pointerId: 8, clientX: 999, clientY: 999 }))
  window.dispatchEvent(new PointerEvent('pointerup', { pointerId: 7 }))
  await nextTick()
}

// Widths after each step, from 640. ArrowLeft widens a panel by 20 at its left edge and narrows it
// at its right. End gives 900, the 1200 px row less the neighbour's 300 px minimum, and Home gives
// 320.
test.each([
  ['left', [660, 610, 900, 320]],
  ['right', [620, 670, 900, 320]],
] as const)('a handle on the %s edge resizes its panel within the room that the row leaves', async (edge, expected) => {
  const width = ref(640)
  const handle = () => h(WorkspaceResizeHandle, { width: width.value, edge, onChange: (next) => (width.value = next) })
  await renderInResearch(
    () => () =>
      h('div', { style: 'display: flex; width: 1200px; height: 100px' }, [
        h('div', { style: 'flex: 1; min-width: 300px' }),
        h('div', { style: `position: relative; flex: none; width: ${width.value}px` }, handle()),
      ]),
  )
  const widths = []
  for (const step of [() => press('ArrowLeft'), () => drag({ clientX: 50 }), () => press('End'), () => press('Home')]) {
    await step()
    widths.push(width.value)
  }
  expect(widths).toEqual(expected)
  // No resize cursor may remain on the page after the drag.
  expect(document.body.style.cursor).toBe('')
})

test('the navigator leaves 166 px to the content', async () => {
  const width = ref(200)
  await renderInResearch(
    () => () =>
      h('div', { style: 'display: flex; width: 400px; height: 100px' }, [
        h('div', { class: 'workspace-navigator', style: `width: ${width.value}px` }),
        h(WorkspaceResizeHandle, { navigator: true, width: width.value, onChange: (next) => (width.value = next) }),
      ]),
  )
  await drag({ clientX: 20 })
  expect(width.value).toBe(220)
  // 220 + 100 would be 320, but 400 - 166 allows only 234.
  await drag({ clientX: 100 })
  expect(width.value).toBe(234)
})

test('the divider shifts height within its pair and leaves each pane 96 px', async () => {
  const ratios = ref(DEFAULT_PANE_RATIOS)
  const pane = (name: string) => h('div', { 'data-pane': name, style: 'height: 200px' })
  const divider = () =>
    h(WorkspacePaneDivider, {
      before: 'files',
      after: 'factors',
      label: '高度',
      ratios: ratios.value,
      onChange: (next) => (ratios.value = next),
    })
  await renderInResearch(() => () => h('div', [pane('files'), divider(), pane('factors')]))
  await press('End')
  // The two panes measure 400 px together, so 96 px for the lower one leaves the upper 304 / 400 =
  // 0.76 of the pair's 0.7 share. The third pane keeps its 0.3.
  expect({ files: ratios.value.files, strategies: ratios.value.strategies }).toEqual({
    files: expect.closeTo(0.7 * 0.76),
    strategies: expect.closeTo(0.3),
  })
  await drag({ clientY: -40 })
  // The panes are still drawn 200 px high, so the drag counts from there: (200 - 40) / 400 = 0.4.
  expect(ratios.value.files).toBeCloseTo(0.7 * 0.4)
})
