/*
 * Renders the distribution panel in a browser at a small fixed size and measures the laid-out
 * text, as only real layout shows what is cut off.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-vue'
import type { ContributionItem } from '@/renderer/trading/api/live-trading/records'
import DistributionPanel from './DistributionPanel.vue'

/** Where the text begins and ends, whether it is cut or not. */
function textEdges(cell: Element) {
  // A range measures the text itself, while the cell's own box would hide any overflow.
  const range = document.createRange()
  range.selectNodeContents(cell)
  return range.getBoundingClientRect()
}

test('beside the narrowest ring contracts and a loss of tens of millions are whole, and a larger one keeps its minus', async () => {
  const item = { varietyName: '沪铜', quantity: 184, quantityRatio: 0.4286 }
  const items = [-12_345_678.9, -1_234_567_890.12].map((profitContribution, index) => ({
    ...item,
    symbol: `CU260${index}`,
    profitContribution,
  }))
  const props = { items: items as ContributionItem[], time: '', totalLots: 368 }
  const { container } = render(DistributionPanel, { props })
  Object.assign(container.firstElementChild as HTMLElement, { style: 'width: 382px; height: 220px' })

  const rows = container.getElementsByClassName('row')
  await expect.poll(() => rows.length).toBe(3)
  // The first of the three rows holds no item, so it is skipped.
  const overhang = [...rows].slice(1).map(({ children: [contract, , share, profit] }) => {
    expect(contract.scrollWidth).toBe(contract.clientWidth)
    const [text, box] = [textEdges(profit), profit.getBoundingClientRect()]
    expect(text.left).toBeGreaterThan(textEdges(share).right)
    expect(text.left).toBeGreaterThanOrEqual(box.left)
    // Half a pixel is allowed for rounding.
    return text.right > box.right + 0.5
  })
  // Only the larger loss runs over, and on the right: its left edge, where the minus stands, stays
  // inside the cell.
  expect(overhang).toEqual([false, true])
})
