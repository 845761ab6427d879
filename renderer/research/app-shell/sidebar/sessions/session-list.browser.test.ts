/*
 * Runs the whole sidebar in a real browser and drives it by mouse and keyboard through its
 * accessible names. Each test renders it with mock callbacks, acts as a user would, then checks
 * the calls made, the visible messages and the focus. The props object is reactive, so a test can
 * replace the sessions after rendering, as a parent would after loading or deleting.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { cleanup } from 'vitest-browser-vue'
import { page, userEvent } from 'vitest/browser'
import { h, reactive } from 'vue'
import type { ResearchSession } from '@/renderer/research/foundation/records/sessions'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import { toast } from '@/renderer/ui/overlays/toast'
import type { SidebarProps } from '../contract'
import Sidebar from '../Sidebar.vue'

/**
 * The day runs from 28 down to 1 and then starts over, so s0 is dated the 28th, s27 the 1st and
 * s28 the 28th again. The first 28 are thus newest first, and all fall in January 2025.
 */
const sessions = (count: number): ResearchSession[] =>
  Array.from({ length: count }, (_, at) => ({
    id: `s${at}`,
    title: `会话 ${at}`,
    pinned: false,
    active_run_id: null,
    current_path_id: null,
    path_revision: '1',
    updated_at: `2025-01-${String(28 - (at % 28)).padStart(2, '0')}T12:00:00`,
  }))

// The sidebar stores settings such as its collapsed state here, and they would carry over into the
// next test.
beforeEach(() => localStorage.clear())

/**
 * Returns the same reactive object that the sidebar renders from, so its mocks can be checked and
 * its fields changed later. Values in the argument replace the defaults.
 */
function show(more: Partial<SidebarProps> = {}) {
  const props = reactive<SidebarProps>({
    page: 'chat',
    user: { id: 1, username: '林越' },
    sessions: sessions(4),
    reads: { loading: false, failure: '', retry: vi.fn() },
    reading: 'first',
    hasMore: false,
    query: '',
    unread: 0,
    onNavigate: vi.fn(),
    onNotifications: vi.fn(),
    onNew: vi.fn(),
    onOpen: vi.fn(),
    onSearch: vi.fn(),
    onMore: vi.fn(),
    onRename: vi.fn(async () => {}),
    onPin: vi.fn(async () => {}),
    mayDelete: vi.fn(async () => true),
    onDelete: vi.fn(async () => {}),
    onClone: vi.fn(async () => {}),
    ...more,
  })
  renderInResearch(
    () => () =>
      h('div', { style: 'display: flex; height: 800px' }, [h(Sidebar, props), h('main', { style: 'flex: 1' })]),
  )
  return props
}

/**
 * The exact match keeps "会话 1" from also finding "会话 10" in longer lists.
 */
const row = (title: string) => page.getByRole('button', { name: `打开会话 ${title}`, exact: true })
const item = (name: string) => page.getByRole('menuitem', { name })
const button = (name: string) => page.getByRole('button', { name, exact: true })

test('a batch delete stops at the first failure and shows the reason', async () => {
  const onDelete = vi.fn(async (id: string) => {
    if (id === 's1') throw new Error('会话正在运行')
  })
  // Only the first question is answered with false; later ones allow the deletion.
  const mayDelete = vi.fn(async () => true).mockResolvedValueOnce(false)
  show({ onDelete, mayDelete })
  await button('多选会话').click()
  for (const at of [0, 1, 2]) await page.getByRole('checkbox', { name: `选择会话 会话 ${at}` }).click()
  const confirm = async () => {
    await button('删除').click()
    await expect.element(page.getByText('确定删除选中的 3 个会话吗？此操作无法撤销。')).toBeVisible()
    await page.getByRole('dialog').getByRole('button', { name: '删除' }).click()
  }
  await confirm()
  // The user keeps what would close with them.
  await expect.poll(() => mayDelete).toHaveBeenCalledWith(['s0', 's1', 's2'])
  // The refusal closes the dialog but keeps the three sessions selected, so the second attempt can
  // start from the same button.
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  await confirm()
  await expect.element(page.getByRole('alert')).toHaveTextContent('会话正在运行')
  // One s0 call shows that the refused first attempt deleted nothing, and the missing s2 that the
  // batch ended at s1.
  expect(onDelete.mock.calls).toEqual([['s0'], ['s1']])
  // The mock does not remove s0 from the props, so the selection still counts three.
  await expect.element(page.getByText('已选 3 项')).toBeVisible()
})

test('a deletion that fails after its page was left is told', async () => {
  const told = vi.spyOn(toast, 'error').mockReturnValue()
  // Replaced by the real reject function once onDelete is called, which is why the test waits for
  // that call before using it.
  let refuse = () => {}
  const { onDelete } = show({
    onDelete: vi.fn(() => new Promise((_, reject) => (refuse = () => reject(new Error('会话正在运行'))))),
  })
  await row('会话 1').click({ button: 'right' })
  await item('删除').click()
  await page.getByRole('dialog').getByRole('button', { name: '删除' }).click()
  await expect.poll(() => onDelete).toHaveBeenCalled()
  // The sidebar must be unmounted before the rejection, so that the failure has no list left to
  // appear in and goes to the toast.
  cleanup()
  refuse()
  await expect.poll(() => told.mock.calls).toEqual([['删除会话“会话 1”：会话正在运行', undefined]])
})

test('a row menu works by keyboard and runs one action at a time', async () => {
  // The rename stays pending until this is called, which holds the sidebar in its busy state.
  let finish = () => {}
  const onRename = vi.fn(() => new Promise<void>((resolve) => (finish = resolve)))
  const { onPin } = show({ onRename })
  ;(row('会话 1').element() as HTMLElement).focus()
  await userEvent.keyboard('{Shift>}{F10}{/Shift}')
  await userEvent.keyboard('{Enter}')
  await page.getByRole('dialog').getByRole('textbox').fill('  新名字 ')
  await userEvent.keyboard('{Enter}')
  // The spaces around the typed name are expected to be trimmed.
  await vi.waitFor(() => expect(onRename).toHaveBeenCalledExactlyOnceWith('s1', '新名字'))
  await row('会话 2').click({ button: 'right' })
  // The pending rename of s1 also blocks actions on other rows.
  await expect.element(item('置顶')).toBeDisabled()
  await userEvent.keyboard('{Escape}')
  finish()
  await row('会话 2').click({ button: 'right' })
  await item('置顶').click()
  expect(onPin).toHaveBeenCalledExactlyOnceWith('s2', true)
})

test('a new title that could not be saved is offered again', async () => {
  // Only the first rename fails; the second attempt goes through.
  show({ onRename: vi.fn().mockRejectedValueOnce(new Error('网络中断')) })
  const openPrompt = async () => {
    await row('会话 1').click({ button: 'right' })
    await item('重命名').click()
  }
  const title = page.getByRole('dialog').getByRole('textbox')
  await openPrompt()
  await title.fill('新名字')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('网络中断')
  await openPrompt()
  // The prompt must offer the refused text, not the title the session still has.
  await expect.element(title).toHaveValue('新名字')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('the search submits its text, and Escape clears it', async () => {
  const { onSearch } = show()
  await button('展开会话搜索').click()
  await page.getByRole('textbox', { name: '搜索会话' }).fill('长'.repeat(250))
  // The input of 250 characters is cut to 200.
  expect(onSearch).toHaveBeenLastCalledWith('长'.repeat(200))
  await userEvent.keyboard('{Escape}')
  expect(onSearch).toHaveBeenLastCalledWith('')
  await expect.element(button('展开会话搜索')).toHaveFocus()
})

test('the next page is requested once per list length', async () => {
  const props = show({ sessions: sessions(60), hasMore: true })
  const list = document.querySelector('.session-list .viewport')!
  // The list goes to its end, back to the top and to the end again. The second arrival finds the
  // same length of 60 and must not ask again.
  for (const top of [9999, 0, 9999]) {
    // Scroll events arrive later than the assignment, so each one is awaited; otherwise the three
    // moves could merge into one event.
    const scrolled = new Promise((resolve) => list.addEventListener('scroll', resolve, { once: true }))
    list.scrollTop = top
    await scrolled
  }
  expect(props.onMore).toHaveBeenCalledTimes(1)
  props.sessions = sessions(90)
  // The new rows must be laid out first, since 9999 is clamped to the current end and would stop
  // at that of the shorter list.
  await vi.waitFor(() => expect(list.scrollHeight).toBeGreaterThan(90 * 28))
  list.scrollTop = 9999
  await vi.waitFor(() => expect(props.onMore).toHaveBeenCalledTimes(2))
})

test('the sidebar collapses, remembers it, and shows the conversations in a flyout', async () => {
  const { onOpen } = show()
  const handle = page.getByRole('separator', { name: '调整侧栏宽度' })
  ;(handle.element() as HTMLElement).focus()
  await userEvent.keyboard('{ArrowRight}')
  await expect.element(handle).toHaveAttribute('aria-valuenow', '176')
  // Two steps to the left take the width from 176 to the collapsed 52.
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}')
  await expect.element(handle).toHaveAttribute('aria-valuenow', '52')
  expect(localStorage['yune.sidebar_collapsed']).toBe('true')

  await button('对话工作台').hover()
  const flyout = page.getByRole('dialog', { name: '历史会话' })
  await flyout.getByRole('button', { name: '打开会话 会话 3' }).click({ button: 'right' })
  await item('重命名').hover()
  // The pointer rests on the row's menu for 400 ms, and the flyout must not close meanwhile.
  await new Promise((resolve) => setTimeout(resolve, 400))
  await expect.element(flyout).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await flyout.getByRole('button', { name: '打开会话 会话 3' }).click()
  expect(onOpen).toHaveBeenCalledExactlyOnceWith('s3')
  // Opening a conversation closes the flyout.
  await expect.element(flyout).not.toBeInTheDocument()
})

test('the list is one stop of the Tab key, and after a deletion the next conversation has the focus', async () => {
  const props = show({ activeId: 's1' })
  // Unlike the default mock, this one really removes the session, so that the focus has to move
  // on.
  props.onDelete = async (id) => {
    props.sessions = props.sessions.filter((session) => session.id !== id)
  }
  ;(button('展开会话搜索').element() as HTMLElement).focus()
  await userEvent.keyboard('{Tab}')
  // Tab enters the list at the open session, not at its first row.
  await expect.element(row('会话 1')).toHaveFocus()
  // Down moves to the row of s2, and Right moves within it to the pin button.
  await userEvent.keyboard('{ArrowDown}{ArrowRight}')
  await expect.element(button('置顶 会话 2')).toHaveFocus()
  // The menu also opens from a button inside the row; End goes to its last item, the deletion.
  await userEvent.keyboard('{Shift>}{F10}{/Shift}{End}{Enter}')
  await page.getByRole('dialog').getByRole('button', { name: '删除' }).click()
  // The focus lands on an element carrying the id of s3, and the next ArrowRight moves it to that
  // row's open button.
  await expect.poll(() => document.activeElement?.getAttribute('data-session-id')).toBe('s3')
  await userEvent.keyboard('{ArrowRight}')
  await expect.element(row('会话 3')).toHaveFocus()
  // One Tab leaves the list, however many rows and buttons it has.
  await userEvent.keyboard('{Tab}')
  await expect.element(page.getByRole('separator', { name: '调整会话列表高度' })).toHaveFocus()
})
