/*
 * Renders the left list and the account table in a real browser and works them with mouse events.
 * showList mounts the list in a given mode, rightClick opens its context menu and entry finds a
 * command there by its text. The tests then look at what reached the menu handler or the mocked
 * toast. The mocks live as long as the module and are cleared before each test, so a count of
 * exactly one refers to the running test alone.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { toast } from '@/renderer/ui/overlays/toast'
import type { ListMode } from '../status'
import ContentAside from './ContentAside.vue'
import Table from './Table.vue'

vi.mock('@/renderer/ui/overlays/toast', () => ({ toast: { error: vi.fn(), warning: vi.fn() } }))
beforeEach(() => void vi.clearAllMocks())

/**
 * Status 1 means running for a strategy and connected for an account, and 0 means stopped for
 * both, so the same pair serves both modes.
 */
const items = [
  { id: '1', name: '主力账户', status: 1 },
  { id: '2', name: '股指账户', status: 0 },
]

async function showList(mode: ListMode, listData = items) {
  // The mode is passed only as the name of the current route, not as a prop, so the navigation
  // below must have finished before the list is rendered.
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/', name: mode, component: ContentAside }],
  })
  await router.push('/')
  const onMenuClick = vi.fn()
  const list = render(ContentAside, {
    props: { listData, 'onMenu-click': onMenuClick },
    global: { plugins: [router] },
  })
  // A string assigned to style goes to its cssText. The fixed size gives the list a layout that
  // does not depend on the page around it.
  Object.assign(list.container.firstElementChild as HTMLElement, { style: 'height: 500px; width: 240px' })
  return { onMenuClick, list }
}
/**
 * The event is dispatched on the element itself, so that element is the target whatever lies under
 * the coordinates. `at` only moves the pointer position, which is 5 pixels inside its top left
 * corner.
 */
const rightClick = (element: Element, at = element.getBoundingClientRect()) =>
  element.dispatchEvent(
    new MouseEvent('contextmenu', { bubbles: true, cancelable: true, clientX: at.x + 5, clientY: at.y + 5 }),
  )
/**
 * Without the exact match, 启动 would also find 启动全部实盘.
 */
const entry = (name: string) => page.getByRole('menuitem', { name, exact: true })

test('the menu of the empty area enables only whole-list commands', async () => {
  const { onMenuClick, list } = await showList('firmoffer-list')
  rightClick(list.container.querySelector('ul')!)
  for (const name of ['启动', '结束', '删除']) await expect.element(entry(name)).toBeDisabled()
  await entry('启动全部实盘').click()
  // The handler gets the bare entry, without the danger and disabled flags that listMenu adds, and
  // null because no item was clicked.
  expect(onMenuClick).toHaveBeenCalledExactlyOnceWith({ id: 'start-all', text: '启动全部实盘' }, null)
  expect(document.querySelector('[role=menu]')).toBeNull()
})

test('an empty list has no menu', async () => {
  const { list } = await showList('future-account', [])
  rightClick(list.container.querySelector('ul')!)
  // Nothing signals that a menu will not come. Checked at once, the absence would also hold for a
  // menu that is merely late.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(document.querySelector('[role=menu]')).toBeNull()
})

test.each([
  ['firmoffer-list', '删除', '请先停止实盘运行，再进行删除操作!'],
  ['future-account', '删除', '请先断开期货账号连接，再进行删除操作!'],
  ['future-account', '修改', '请先断开期货账号连接，再进行修改操作!'],
] as const)('%s: %s is refused while the item runs, and passes once it has stopped', async (mode, name, reason) => {
  const { onMenuClick } = await showList(mode)
  rightClick(page.getByTitle('主力账户').element())
  await entry(name).click()
  expect(toast.error).toHaveBeenCalledExactlyOnceWith(reason)
  expect(onMenuClick).not.toHaveBeenCalled()

  // The second item has status 0, so refusal returns undefined and the same command goes through.
  rightClick(page.getByTitle('股指账户').element())
  await expect.element(entry(name)).toBeVisible()
  // A second press must not turn it into the menu of the empty area.
  rightClick(page.getByRole('menu').element())
  await entry(name).click()
  // The item is still the one that was clicked first. Had the press on the menu reopened it for
  // the empty area, null would arrive here.
  expect(onMenuClick).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ text: name }), items[1])
})

test('in the corner of the window the whole menu stays inside', async () => {
  const { list } = await showList('future-account')
  // The rectangle has no size, and rightClick adds 5, so the pointer is 10 pixels from the right
  // and bottom edges, too close for a menu to open there unshifted.
  rightClick(list.container.querySelector('ul')!, new DOMRect(innerWidth - 15, innerHeight - 15))
  await expect.element(page.getByRole('menu')).toBeVisible()
  const box = page.getByRole('menu').element().getBoundingClientRect()
  expect(box.right).toBeLessThan(innerWidth)
  expect(box.bottom).toBeLessThan(innerHeight)
})

test('row actions apply once, to their own row, and do not select it', async () => {
  const events = { 'onSelect-account': vi.fn(), 'onAlter-futureaccount': vi.fn(), 'onConnect-futureaccount': vi.fn() }
  // The values cover the formats: a percentage as text, a negative number and one that needs a
  // thousands separator. The first row has no availableFunds.
  const account = { accountName: '', brokerId: '', totalValue: '12.5%', addProfit: -0.3, margin: 1234.5 }
  render(Table, {
    props: {
      tableData: [
        { ...account, accountId: 'running', status: 2 },
        { ...account, accountId: 'idle', status: 0, addProfit: 7, availableFunds: 8 },
      ],
      ...events,
    },
  })
  const rows = page.getByRole('row')
  // The hyphen before 1,234.50 stands for the absent availableFunds and is not a minus sign.
  expect(rows.nth(1).element().textContent!.replace(/\s+/g, ' ')).toContain('- · running12.50%-0.30-1,234.50')
  expect(rows.nth(2).element().textContent).toContain('12.50%+7.008.001,234.50')
  // Status 2 is still connecting, so altering is refused. The forced click skips the browser
  // driver's wait for an actionable element.
  await rows.nth(1).getByText('修改').click({ force: true })
  expect(toast.warning).toHaveBeenCalledExactlyOnceWith('请先断开连接再修改账号')
  await rows.nth(2).getByText('修改').click()
  // A double click sends two clicks, yet the connect event may be emitted only once.
  await rows.nth(2).getByText('连接').dblClick()
  expect(events['onAlter-futureaccount']).toHaveBeenCalledExactlyOnceWith('idle')
  expect(events['onConnect-futureaccount']).toHaveBeenCalledExactlyOnceWith('idle')
  expect(events['onSelect-account']).not.toHaveBeenCalled()
  // A point near the row's corner lies off the action buttons, so this click selects the row.
  await rows.nth(2).click({ position: { x: 10, y: 10 } })
  expect(events['onSelect-account']).toHaveBeenCalledExactlyOnceWith('idle')
})
