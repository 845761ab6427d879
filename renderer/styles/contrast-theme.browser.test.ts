/*
 * Turns on the browser's forced colours and checks that states otherwise shown by colour can still
 * be seen. One page holds a select, a table, a switch and a chart's canvas, and the checks read
 * their computed styles.
 */
import { afterEach, expect, test } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { h, type Component } from 'vue'
import AppSelect from '../ui/fields/AppSelect.vue'
import AppSwitch from '../ui/fields/AppSwitch.vue'
import DataTable from '../ui/table/DataTable.vue'

const protocol = cdp() as unknown as { send: (method: string, parameters: object) => Promise<void> }
const useContrastTheme = (value: 'active' | 'none') =>
  protocol.send('Emulation.setEmulatedMedia', { features: [{ name: 'forced-colors', value }] })
// The emulation belongs to the browser page, so it would outlast the test.
afterEach(() => useContrastTheme('none'))

test("a contrast theme leaves a list's current item, a table's chosen row, a switch's thumb and a chart's ground visible", async () => {
  await useContrastTheme('active')
  const options = ['CU2603', 'RB2605'].map((name) => ({ id: name, name }))
  const { container } = render(() => [
    h(AppSelect, { options }),
    h(DataTable as Component, { columns: [], rows: options, rowKey: 'id', selectedKey: 'RB2605' }),
    h(AppSwitch),
    h('div', { 'data-theme': 'dark' }, [h('canvas')]),
  ])
  await page.getByRole('combobox').click()
  // Makes the first option, `CU2603`, the current one.
  await userEvent.keyboard('{ArrowDown}')
  const style = (selector: string, part?: string) => getComputedStyle(container.querySelector(selector)!, part)
  const ground = getComputedStyle(document.body).backgroundColor
  const items = [...container.querySelectorAll('[role="option"], tbody tr')]
  // In document order these are the two options and then the two rows: the outline is on the
  // current option `CU2603` and on the chosen row `RB2605`.
  expect(items.map((item) => getComputedStyle(item).outlineStyle)).toEqual(['solid', 'none', 'none', 'solid'])
  expect(style('[role="switch"]', '::after').backgroundColor).not.toBe(ground)
  // The ground behind the chart keeps its dark colour and is not replaced by a system colour.
  expect(style(':has(> canvas)').backgroundColor).toBe('rgb(24, 24, 27)')
})
