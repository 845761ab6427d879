import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import FactorChart from './FactorChart.vue'

test('the slider zooms down to two dates, and the tooltip shows a gap as missing', async () => {
  const dates = ['2024-01-01', '2024-01-02', '2024-01-03', '2024-01-04', '2024-01-05']
  const series = [
    { name: 'group_1', data: [1, 2, 3, 0.25, 0.25] },
    { name: 'group_2', data: [5, 6, 7, null, null] },
  ]
  renderInResearch(() => () => h(FactorChart, { title: '收益', chart: { key: 'return_chart', dates, series } }))
  const start = page.getByRole('slider', { name: '收益 可见范围起点' })
  await expect.element(start).toBeEnabled()
  start.element().focus()
  await userEvent.keyboard('{End}')
  await expect.element(start).toHaveAttribute('aria-valuenow', '75')

  const plot = page.getByRole('img', { name: '收益' })
  await plot.hover()
  await expect.element(plot).toHaveTextContent(/^2024\/01\/0[45]第 1 组0\.2500第 2 组—$/)
})
