/*
 * Turns the service's untyped validation answer into diagnostics that the editor can place in the
 * text. `toEditorValidation` filters the entries and finds their lines, and
 * `mapDiagnosticPosition` converts the column, whose unit depends on the kind and the code.
 * Whatever cannot be placed loses precision step by step, from word to line to bare message, but
 * the message is kept.
 */
import type { ResearchAssetKind, ValidationStatus } from '@/renderer/research/foundation/records/assets'
import { isRecord } from '@/renderer/utils/values'
import {
  characterColumnToIndex,
  indexToCharacterColumn,
  normalizeNewlines,
  splitLines,
  trimmedLineRange,
  utf8OffsetToIndex,
  wordRangeAt,
  type SourceLine,
} from './source-positions'

type ColumnUnit = 'character' | 'utf8-byte'

interface DiagnosticPosition {
  line: number
  /** 1-based, in code points, whatever unit the service used. */
  column?: number
  /** Offsets into the source with its line ends normalized. */
  from?: number
  to?: number
}

export interface EditorDiagnostic extends Partial<DiagnosticPosition> {
  /** As the service wrote it, untranslated. */
  message: string
  code?: string
}

export interface EditorValidation {
  status: ValidationStatus
  /** The text that was validated, with its own line ends. */
  sourceCode: string
  diagnostics: EditorDiagnostic[]
}

/** The strategy checker reports byte columns, except for syntax errors. */
const diagnosticColumnUnit = (kind: ResearchAssetKind, { code }: { code?: unknown }): ColumnUnit =>
  kind === 'factor' || typeof code !== 'string' || code === 'SYNTAX_ERROR' ? 'character' : 'utf8-byte'

function mapDiagnosticPosition(
  sourceLine: SourceLine,
  line: number,
  column: unknown,
  hasColumn: boolean,
  unit: ColumnUnit,
): DiagnosticPosition {
  // No column at all marks the whole line without its outer blanks, whereas an unusable column
  // below gives the line number alone.
  if (!hasColumn || column === null || column === undefined) return { line, ...trimmedLineRange(sourceLine) }
  if (!Number.isSafeInteger(column)) return { line }

  const { start, text } = sourceLine
  // In "é = x", byte column 5 is index 4, because é takes two bytes but one unit. The result is
  // column 5 with a range from 4 to 5, plus the line's start.
  const index = (unit === 'utf8-byte' ? utf8OffsetToIndex : characterColumnToIndex)(text, column as number)
  const word = index === undefined ? undefined : wordRangeAt(text, index)
  if (index === undefined || !word) return { line }
  return { line, column: indexToCharacterColumn(text, index), from: start + word.from, to: start + word.to }
}

const isValidationStatus = (status: unknown): status is ValidationStatus =>
  status === 'valid' || status === 'invalid' || status === 'pending'

export function toEditorValidation(
  sourceCode: string,
  validation: unknown,
  kind: ResearchAssetKind,
): EditorValidation | undefined {
  if (!isRecord(validation) || !isValidationStatus(validation.status)) return undefined
  // Offsets refer to this normalized text: in "a\r\nb" the b starts at 2, not 3.
  const lines = splitLines(normalizeNewlines(sourceCode))
  const entries = Array.isArray(validation.diagnostics) ? validation.diagnostics.filter(isRecord) : []

  const diagnostics = entries.flatMap((entry): EditorDiagnostic[] => {
    const { message, code, line, column } = entry
    // An entry without a message has nothing to show and is dropped.
    if (typeof message !== 'string') return []
    const diagnostic = typeof code === 'string' ? { message, code } : { message }
    // Lines count from 1, so 0, a fraction or a number past the end finds no line, and the
    // diagnostic stays without a position.
    if (typeof line !== 'number' || !lines[line - 1]) return [diagnostic]
    const unit = diagnosticColumnUnit(kind, entry)
    // The presence of the key is passed along with its value, so a missing column can be told from
    // an invalid one.
    return [{ ...diagnostic, ...mapDiagnosticPosition(lines[line - 1], line, column, 'column' in entry, unit) }]
  })
  return { status: validation.status, sourceCode, diagnostics }
}
