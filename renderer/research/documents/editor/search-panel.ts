/*
 * Puts a Vue component into CodeMirror's search panel and adapts the search keys to it. The editor
 * asks for the panel, each update renders the component again with the current state, and opening
 * it selects the query.
 */
import { findNext, findPrevious, openSearchPanel, searchKeymap, searchPanelOpen } from '@codemirror/search'
import type { Command, EditorView, KeyBinding, Panel } from '@codemirror/view'
import { h, render } from 'vue'
import type { Translate } from '@/renderer/research/foundation/i18n'
import CodeSearchPanel from './CodeSearchPanel.vue'

export const searchPhrases = (t: Translate): Record<string, string> => ({
  Find: t('查找', '尋找', 'Find'),
  Replace: t('替换', '取代', 'Replace'),
  next: t('下一个', '下一個', 'Next'),
  previous: t('上一个', '上一個', 'Previous'),
  all: t('选择全部匹配', '選取所有符合項目', 'Select all matches'),
  'match case': t('区分大小写', '區分大小寫', 'Match case'),
  regexp: t('正则表达式', '正規表達式', 'Regular expression'),
  'by word': t('全词匹配', '全字匹配', 'Whole word'),
  'replace all': t('替换全部', '全部取代', 'Replace all'),
  close: t('关闭', '關閉', 'Close'),
})

function selectQuery(container: HTMLElement): void {
  const field = container.querySelector<HTMLInputElement>('[main-field]')
  field?.focus({ preventScroll: true })
  field?.select()
}

export function createCodeSearchPanel(view: EditorView): Panel {
  const dom = document.createElement('div')
  const show = () => render(h(CodeSearchPanel, { view, state: view.state }), dom)
  show()
  // Rendering null on destroy unmounts the component; removing the element alone would leave it
  // running.
  return { dom, top: true, update: show, mount: () => selectQuery(dom), destroy: () => render(null, dom) }
}

/**
 * When the panel is open already, mount does not run again, so the query is selected here as well.
 */
const openSearch: Command = (view) => {
  openSearchPanel(view)
  selectQuery(view.dom)
  return true
}

const whilePanelIsOpen =
  (command: Command): Command =>
  (view) =>
    searchPanelOpen(view.state) && command(view)

/**
 * With the panel closed, the find-next keys return false and, without preventDefault, go on to
 * other bindings or the browser.
 */
export const sourceEditorSearchKeymap: readonly KeyBinding[] = [
  ...['Ctrl-f', 'Meta-f'].map((key) => ({ key, run: openSearch, scope: 'editor search-panel' })),
  ...searchKeymap
    .filter(({ run }) => run !== openSearchPanel)
    .map((binding) =>
      binding.run === findNext
        ? { ...binding, run: whilePanelIsOpen(findNext), shift: whilePanelIsOpen(findPrevious), preventDefault: false }
        : binding,
    ),
]
