/*
 * Assembles the CodeMirror extensions that define how the code editor reacts to keys, colours code
 * and describes itself to screen readers. The shared set combines key bindings of the host, passed
 * in as callbacks, with those of the libraries, and adds search, completion and an undo history.
 * Whether the text can be edited and which grammar colours it come as separate extensions, so that
 * a pane can swap them while it keeps its document and history.
 */
import { autocompletion, closeBrackets, closeBracketsKeymap, completionKeymap } from '@codemirror/autocomplete'
import { defaultKeymap, history, historyKeymap, indentWithTab, redo } from '@codemirror/commands'
import { bracketMatching, foldKeymap, HighlightStyle, indentOnInput, syntaxHighlighting } from '@codemirror/language'
import { highlightSelectionMatches, search } from '@codemirror/search'
import { EditorState, type Extension } from '@codemirror/state'
import {
  drawSelection,
  dropCursor,
  EditorView,
  highlightActiveLine,
  highlightActiveLineGutter,
  highlightSpecialChars,
  keymap,
  lineNumbers,
  type KeyBinding,
} from '@codemirror/view'
import { tags } from '@lezer/highlight'
import type { Translate } from '@/renderer/research/foundation/i18n'
import { editorTheme, SCROLLBAR_STRIP } from './editor-theme'
import { isPython } from './indentation'
import { createCodeSearchPanel, searchPhrases, sourceEditorSearchKeymap } from './search-panel'

const codeColors = HighlightStyle.define([
  { tag: tags.keyword, color: 'var(--code-key)' },
  { tag: [tags.function(tags.variableName), tags.function(tags.propertyName)], color: 'var(--text-1)' },
  { tag: [tags.className, tags.typeName], color: 'var(--text-1)' },
  { tag: [tags.variableName, tags.propertyName], color: 'var(--text-1)' },
  { tag: tags.string, color: 'var(--text-2)' },
  { tag: tags.comment, color: 'var(--text-3)', fontStyle: 'italic' },
  { tag: [tags.number, tags.bool, tags.null], color: 'var(--code-num)' },
])

export const editorLabel = (t: Translate): string => t('代码编辑器', '程式碼編輯器', 'Code editor')

interface EditorKeys {
  save(): void
  toggleWrap(): void
  /** Goes to the next or previous difference. False without a comparison. */
  showNext(step: 1 | -1): boolean
}

/** With Caps Lock on, the editor would take Ctrl+Shift+Z for Ctrl+Z. */
const REDO_KEY: KeyBinding = {
  // The key code stays 90 whatever Caps Lock does to the letter. The comma makes the result true
  // even when nothing is left to redo, so the key goes no further.
  any: (view, { keyCode, shiftKey, ctrlKey, metaKey }) =>
    keyCode === 90 && shiftKey && (ctrlKey || metaKey) && (redo(view), true),
}
/** On a button of the search panel, too: it may just have replaced something. */
const HISTORY_KEYS = [REDO_KEY, ...historyKeymap].map((binding) => ({ ...binding, scope: 'editor search-button' }))

/** What others wrote may be undone far from the caret. */
const showUndone = EditorState.transactionExtender.of((change) => {
  const { changes, newDoc, newSelection } = change
  if (changes.empty || !(change.isUserEvent('undo') || change.isUserEvent('redo'))) return null
  const { from, to } = newSelection.main
  // The inverted changes lead from the new document back to the old, so they can be checked
  // against places in the new one. Where a change touches the selected lines, the usual scrolling
  // to the caret is enough.
  if (changes.invertedDesc.touchesRange(newDoc.lineAt(from).from, newDoc.lineAt(to).to)) return null
  const places: number[] = []
  changes.iterChangedRanges((_fromA, _toA, fromB) => places.push(fromB))
  // An extender can add effects but not move the selection, so the caret stays and only the view
  // goes to the first changed place.
  return { effects: EditorView.scrollIntoView(places[0]) }
})

/** What the main pane and the comparison pane share. */
export function baseExtensions(t: Translate, keys: EditorKeys): Extension {
  const consuming = (action: () => void) => () => {
    action()
    return true
  }
  // For the same key, the earlier binding is asked first: Enter accepts an open completion before
  // the default keymap would insert a line. `defaultKeymap: false` below keeps completion from
  // adding its bindings a second time.
  return [
    keymap.of([
      { key: 'Mod-s', run: consuming(keys.save) },
      { key: 'Alt-z', run: consuming(keys.toggleWrap) },
      { key: 'F7', run: () => keys.showNext(1), shift: () => keys.showNext(-1) },
      ...sourceEditorSearchKeymap,
      ...completionKeymap,
      indentWithTab,
      ...closeBracketsKeymap,
      ...defaultKeymap,
      ...HISTORY_KEYS,
      ...foldKeymap,
    ]),
    editorTheme,
    EditorView.scrollMargins.of(() => ({ bottom: SCROLLBAR_STRIP })),
    EditorState.phrases.of(searchPhrases(t)),
    EditorState.allowMultipleSelections.of(true),
    EditorView.contentAttributes.of({
      'aria-label': editorLabel(t),
      'aria-description': t(
        'Tab 用于缩进；先按 Esc 再按 Tab 可离开编辑器',
        'Tab 用於縮排；先按 Esc 再按 Tab 可離開編輯器',
        'Tab indents. To leave the editor, press Escape, then Tab.',
      ),
      tabindex: '0',
    }),
    syntaxHighlighting(codeColors),
    search({ top: true, createPanel: createCodeSearchPanel }),
    highlightSelectionMatches({ highlightWordAroundCursor: true, maxMatches: Infinity }),
    autocompletion({ defaultKeymap: false }),
    lineNumbers(),
    highlightActiveLine(),
    highlightActiveLineGutter(),
    highlightSpecialChars(),
    history(),
    showUndone,
    drawSelection(),
    dropCursor(),
    indentOnInput(),
    bracketMatching(),
    closeBrackets(),
  ]
}

/**
 * Both are needed: one makes the content uneditable in the browser, the other tells commands to
 * leave the text alone. Neither stops changes that code dispatches.
 */
export const accessExtension = (readOnly: boolean): Extension => [
  EditorView.editable.of(!readOnly),
  EditorState.readOnly.of(readOnly),
]

/** Each grammar is its own chunk. */
export async function loadLanguageMode(language: string): Promise<Extension> {
  if (isPython(language)) return (await import('@codemirror/lang-python')).python()
  if (language === 'json') return (await import('@codemirror/lang-json')).json()
  if (language === 'markdown' || language === 'md') return (await import('@codemirror/lang-markdown')).markdown()
  // Any other language gives plain text without highlighting.
  return []
}
