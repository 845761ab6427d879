/*
 * Checks which end of a long name stays whole in a box that is too narrow for it.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-vue'
import LongName from './LongName.vue'

const FUND = '华东量化多策略商品期货跨期对冲增强三号私募证券投资基金'

test.each([
  [`${FUND}A`, '投资基金A'],
  [`${FUND}A · 70000006`, '投资基金A · 70000006'],
  ['主力账户 · 88120037', ' · 88120037'],
])('"%s" keeps "%s" where there is no room', (name, end) => {
  const { container } = render(LongName, { props: { name, style: 'width: 200px' } })
  const [shown, start] = ['.long-name', '.start'].map((part) => container.querySelector(part)!)
  // Both parts together must give the full name, without a lost or doubled character.
  expect(start.textContent + end).toBe(name)
  expect(shown.scrollWidth).toBe(200)
})
