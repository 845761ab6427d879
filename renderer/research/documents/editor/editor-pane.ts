import { historyField, isolateHistory } from '@codemirror/commands'
import {
  Annotation,
  Compartment,
  Transaction,
  type EditorSelection,
  type Extension,
  type StateEffect,
} from '@codemirror/state'
import { EditorView, type ViewUpdate } from '@codemirror/view'
import { changesBetween } from './differences'
import { accessExtension, loadLanguageMode } from './editor-extensions'
import { indentationFor } from './indentation'
import { keepLineEnds, setLineEnds, textWithLineEnds } from './line-ends'
import { typedLines } from './typed-lines'

const external = Annotation.define<boolean>()
/** More would push what was typed out of the history. */
const MOST_STEPS = 10

/**
 * What Ctrl+Z can take back in a text, and where its reader is. Its owner keeps it from one editor to the next, for as
 * long as the text is open.
 */
export interface EditHistory {
  /** The steps, and the text that they belong to, as the last editor left them. */
  steps?: unknown
  text?: string
  selection?: EditorSelection
  scrollTo?: StateEffect<unknown>
  /** What the user has put in the place of the text by a press. That can be undone, unlike what others write. */
  chosen?: string
  /** The service is writing what the user has chosen. Whatever comes until it has answered counts as that. */
  awaitsChosen?: boolean
}

export interface PaneOptions {
  parent: HTMLElement
  text: string
  language: string
  readOnly: boolean
  extensions: Extension
  history?: EditHistory
  /** Not called for `setText`. */
  onEdit?(text: string): void
}

export type EditorPane = ReturnType<typeof createEditorPane>

export function createEditorPane(options: PaneOptions) {
  const { parent, language, readOnly, extensions, history = {}, onEdit } = options
  const { text = options.text, steps, selection, scrollTo } = history
  const access = new Compartment()
  const indentation = new Compartment()
  const mode = new Compartment()
  const wrapping = new Compartment()
  /** The document as last given or reported, so that the host's echo of an edit costs no second pass over it. */
  let knownText = text
  let languageGeneration = 0

  function reportEdit({ state, transactions }: ViewUpdate): void {
    if (!transactions.some((change) => change.docChanged && !change.annotation(external))) return
    knownText = textWithLineEnds(state)
    onEdit?.(knownText)
  }

  const view = new EditorView({
    parent,
    doc: text,
    selection,
    scrollTo,
    extensions: [
      extensions,
      steps === undefined ? [] : historyField.init(() => steps),
      keepLineEnds(text),
      access.of(accessExtension(readOnly)),
      indentation.of([]),
      mode.of([]),
      wrapping.of([]),
      EditorView.updateListener.of(reportEdit),
    ],
  })

  async function setLanguage(next: string): Promise<void> {
    const generation = ++languageGeneration
    view.dispatch({ effects: indentation.reconfigure(indentationFor(next)) })
    // Without its grammar the text is still editable, as plain text.
    const support = await loadLanguageMode(next).catch(() => [])
    if (generation === languageGeneration) view.dispatch({ effects: mode.reconfigure(support) })
  }
  void setLanguage(language)

  const centre = (position: number) =>
    EditorView.scrollIntoView(Math.min(position, view.state.doc.length), { y: 'center' })

  return {
    view,
    setLanguage,
    /** For a text from outside. What the user has chosen can be undone, and what others write in a line typed in here. */
    setText(next: string): void {
      const isChosen = next === history.chosen
      history.chosen = undefined
      if (next === knownText) return
      knownText = next
      const text = view.state.toText(next)
      const isTyped = isChosen ? undefined : typedLines(view.state)
      // Otherwise Ctrl+Z would mix a number that was typed with the one that has replaced it.
      const undoable = isTyped ? changesBetween(view.state.doc, text, isTyped) : []
      // From the end, so that the places before stay. Each is a step of its own: undone together, some would be out of sight.
      for (const changes of undoable.length > MOST_STEPS ? [undoable] : undoable.reverse())
        view.dispatch({ changes, annotations: [external.of(true), isolateHistory.of('full')] })
      view.dispatch({
        changes: changesBetween(view.state.doc, text),
        effects: setLineEnds(next),
        // Undone together with an edit, it might leave only the line ends to change, which is not reported.
        annotations: [external.of(true), isolateHistory.of('full'), Transaction.addToHistory.of(isChosen)],
      })
    },
    setReadOnly: (next: boolean) => view.dispatch({ effects: access.reconfigure(accessExtension(next)) }),
    setWrapped: (next: boolean) =>
      view.dispatch({ effects: wrapping.reconfigure(next ? EditorView.lineWrapping : []) }),
    show: (position: number) => view.dispatch({ effects: centre(position) }),
    reveal(from: number, to = from): void {
      const [anchor, head] = [from, to].map((position) => Math.min(position, view.state.doc.length))
      view.dispatch({ selection: { anchor, head }, effects: centre(anchor) })
      view.focus()
    },
    destroy(): void {
      languageGeneration++
      // Carries out the scrolling that is still due: the editor may have been shown for only a moment, and a comparison
      // that ends takes its blank space away.
      view.lineBlockAtHeight(0)
      const { state } = view
      const left = { text: knownText, steps: state.field(historyField), selection: state.selection }
      Object.assign(history, left, { scrollTo: view.scrollSnapshot() })
      view.destroy()
    },
  }
}
