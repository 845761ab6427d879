/*
 * Mounts the tab strip in a browser page, where real widths, scrolling and focus decide the
 * outcome. The first test keeps its inputs in refs that the render function reads, so each
 * assignment renders the strip again, and its steps build on the scroll position that earlier ones
 * left. The second needs only two fixed tabs and the keyboard.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import WorkbenchTabs from './WorkbenchTabs.vue'

test('tabs that are cut off are offered in a menu, and choosing one scrolls it into view', async () => {
  const count = ref(2)
  const activeKey = ref('0')
  const readOnly = ref(false)
  const tabs = () =>
    Array.from({ length: count.value }, (_, at) => ({
      key: `${at}`,
      title: `file-${at}.py`,
      kind: 'file',
      dirty: at === 7,
      unread: at === 7,
      readOnly: readOnly.value && at === 7,
    }))
  await renderInResearch(
    () => () =>
      h(WorkbenchTabs, {
        style: 'width: 320px',
        tabs: tabs(),
        activeKey: activeKey.value,
        onActivate: (key) => (activeKey.value = key),
      }),
  )
  const more = page.getByRole('button', { name: '显示隐藏的工作台标签' })
  await expect.element(more).not.toBeInTheDocument()

  // Eight tabs do not fit in 320px. Tab 0 is still active and in view, so the menu offers file-7
  // but not file-0.
  count.value = 8
  await more.click()
  await expect.element(page.getByRole('menuitem', { name: 'file-0.py' })).not.toBeInTheDocument()
  await page.getByRole('menuitem', { name: 'file-7.py' }).click()
  const chosen = page.getByRole('tab', { name: 'file-7.py · 未保存 · 有新内容', selected: true })
  await expect.element(chosen).toBeInViewport({ ratio: 0.99 })
  // A mark that widens it does not push its close button out.
  readOnly.value = true
  await expect.element(page.getByRole('button', { name: '关闭标签' }).last()).toBeInViewport({ ratio: 0.99 })

  // The strip is now scrolled towards its end, so the menu has turned round: file-0 is cut off and
  // file-7 is not.
  await more.click()
  await expect.element(page.getByRole('menuitem', { name: 'file-0.py' })).toBeVisible()
  await expect.element(page.getByRole('menuitem', { name: 'file-7.py' })).not.toBeInTheDocument()
})

test('the left arrow key goes to the tab before, not to the button that closes it', async () => {
  const tabs = ['a', 'b'].map((key) => ({ key, title: key, kind: 'file' }))
  await renderInResearch(() => () => h(WorkbenchTabs, { tabs }))
  page.getByRole('tab', { name: 'b' }).element().focus()
  await userEvent.keyboard('{ArrowLeft}')
  await expect.element(page.getByRole('tab', { name: 'a' })).toHaveFocus()
})
