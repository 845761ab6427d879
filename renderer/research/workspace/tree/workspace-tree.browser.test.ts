/*
 * Mounts the WorkspaceTree component in a browser with a small fixed tree and checks what the user
 * sees and which host callbacks fire. The show helper sets up pages, expanded paths, loading and
 * error states and hands back the mocked callbacks. The tests then click, drag or type and compare
 * the recorded calls.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-vue'
import { page as screen, userEvent } from 'vitest/browser'
import type { InlineEditorState } from './inline-editor'
import { directory, file, page } from './testing/entries'
import WorkspaceTree from './WorkspaceTree.vue'

const row = (path: string) => screen.getByTitle(path, { exact: true })

async function show(props: { selected?: string[]; inlineEditor?: InlineEditorState } = {}) {
  const on = {
    onToggle: vi.fn(),
    onSelect: vi.fn(),
    onOpen: vi.fn(),
    onMove: vi.fn(),
    onMore: vi.fn(),
    onInlineName: vi.fn(),
    onInlineSubmit: vi.fn(),
    onInlineCancel: vi.fn(),
  }
  // Plain objects inherit a property named constructor, and this directory has no page or error of
  // its own. A lookup that took inherited properties would find something for it, where the tree
  // must show that it is loading.
  const trees = {
    '': page('', [directory('src'), directory('hidden'), directory('constructor'), file('a.md'), file('b.md')]),
    src: page('src', [file('src/main.py'), file('src/结算单\u202excod.exe')], { has_more: true }),
    hidden: page('hidden', [file('hidden/.env')]),
  }
  const state = { trees, expanded: ['src', 'hidden', 'constructor'], loading: ['constructor'], errors: { src: '失败' } }
  const view = await render(WorkspaceTree, { props: { ...state, selected: [], ...on, ...props } })
  return { ...on, view }
}

test('each directory shows its own state, and nested rows reach the host', async () => {
  const { onToggle, onSelect, onOpen, onMore } = await show()
  // src keeps its rows and its button for more entries beside the error. hidden counts as empty
  // because its only entry is a dot file.
  expect(
    screen
      .getByRole('group')
      .elements()
      .map((group) => group.textContent.replace(/[^\w.…\p{Script=Han}]/gu, '')),
  ).toEqual(['失败重试main.py结算单xcod.exe加载更多', '目录为空', '正在加载…'])
  // The pattern above also strips the U+202E in this name, so the row is checked by itself. Left
  // in, that character would reverse the text after it, and xcod.exe would look like exe.docx.
  await expect.element(row('src/结算单xcod.exe')).toHaveTextContent('结算单xcod.exe')
  await screen.getByRole('button', { name: '重试' }).click()
  await screen.getByRole('button', { name: 'hidden' }).click()
  await screen.getByRole('button', { name: '加载更多' }).click()
  await row('src/main.py').dblClick()
  expect(onToggle.mock.calls).toEqual([['src'], ['hidden']])
  expect(onMore.mock.calls).toEqual([['src']])
  // The double click contains two clicks but must select only once.
  expect(onSelect).toHaveBeenCalledOnce()
  expect(onOpen.mock.calls).toEqual([[file('src/main.py'), true]])
})

test('a drag carries the selection only from a selected row, and only directories take it', async () => {
  const { onMove } = await show({ selected: ['a.md', 'b.md'] })
  await userEvent.dragAndDrop(row('a.md'), row('src'))
  await userEvent.dragAndDrop(row('src/main.py'), row('hidden'))
  await userEvent.dragAndDrop(row('src/main.py'), row('a.md'))
  // Text that is not JSON, an array holding a number and a bare string must each end in no move.
  for (const text of ['not JSON', '[1]', '"a.md"']) {
    const dataTransfer = new DataTransfer()
    dataTransfer.setData('application/yune-workspace', text)
    row('src').element().dispatchEvent(new DragEvent('drop', { dataTransfer }))
  }
  expect(onMove.mock.calls).toEqual([
    [['a.md', 'b.md'], 'src'],
    [['src/main.py'], 'hidden'],
  ])
})

test('the name editor replaces the name, keeps its keys to itself and submits once for a held Enter', async () => {
  const inlineEditor: InlineEditorState = {
    kind: 'rename',
    path: 'src/main.py',
    parent: 'src',
    name: 'main.py',
    busy: false,
    error: '',
    frozen: false,
  }
  const { view, onInlineName, onInlineSubmit, onInlineCancel } = await show()
  await view.rerender({ inlineEditor })
  const outside = vi.fn()
  view.container.addEventListener('keydown', outside)
  // Enter repeats three times before its release but may submit only once. The single call with x
  // shows that typing replaced the whole of main.py.
  await userEvent.keyboard('x{Enter>3/}')
  expect({ calls: onInlineName.mock.calls, callCount: onInlineSubmit.mock.calls.length }).toEqual({
    calls: [['x']],
    callCount: 1,
  })

  await view.rerender({ inlineEditor: { ...inlineEditor, busy: true, frozen: true } })
  await expect.poll(() => document.activeElement).toBe(document.body)
  await view.rerender({ inlineEditor: { ...inlineEditor, frozen: true, error: '目标已存在' } })
  await expect.element(screen.getByRole('button', { name: '恢复文件操作' })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  expect(onInlineCancel).toHaveBeenCalledOnce()
  // The listener sits on the container, so a key that bubbled out of the editor or the button
  // would have been counted.
  expect(outside).not.toHaveBeenCalled()
})
