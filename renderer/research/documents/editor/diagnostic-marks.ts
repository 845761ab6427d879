import { diagnosticCount, lintGutter, setDiagnostics, setDiagnosticsEffect } from '@codemirror/lint'
import { Compartment, EditorState, type Extension } from '@codemirror/state'
import type { EditorView } from '@codemirror/view'
import type { ResearchLocale } from '@/renderer/research/foundation/i18n'
import { translateServerDiagnostic } from '../diagnostics/translate-diagnostic'
import type { EditorDiagnostic } from '../source/editor-validation'

const gutter = new Compartment()

/** An edit clears the marks in the same update: they describe only the text that was validated. */
export const diagnosticMarks: Extension = [
  gutter.of([]),
  EditorState.transactionExtender.of(({ docChanged, startState }) =>
    docChanged && diagnosticCount(startState) > 0
      ? { effects: [setDiagnosticsEffect.of([]), gutter.reconfigure([])] }
      : null,
  ),
]

export function showMarks(view: EditorView, diagnostics: readonly EditorDiagnostic[], locale: ResearchLocale): void {
  const marks = diagnostics.flatMap((diagnostic) => {
    const { from = -1, to = -1 } = diagnostic
    if (from < 0 || to < from || to > view.state.doc.length) return []
    return [{ from, to, severity: 'error' as const, message: translateServerDiagnostic(diagnostic, locale) }]
  })
  if (marks.length === 0 && diagnosticCount(view.state) === 0) return
  // The gutter must exist before the marks arrive, or it misses them.
  view.dispatch({ effects: gutter.reconfigure(marks.length > 0 ? lintGutter() : []) })
  view.dispatch(setDiagnostics(view.state, marks))
}
