/*
 * Judges source text by patterns alone and reads or replaces the numbers in its parameter literal.
 * A check first blanks comments and strings, then looks for a syntax fault; one such fault is
 * reported alone, and the other checks run only without it. After that a formula is checked name
 * by name, while a Python source is checked for its imports and for the class or function it must
 * define.
 */
import type { AssetKind, CodeType } from './asset'

export interface Diagnostic {
  code: string
  message: string
  line?: number
  column?: number
}

/**
 * In lower case, because each name is lowered before the lookup: `RANK` and `rank` both pass.
 */
const FORMULA_NAMES = new Set(
  (
    'open high low close volume amount turnover vwap open_interest market_cap pe pb rank zscore ref delay delta ' +
    'ma ema mean sum std stddev corr correlation min max abs log sign if returns ts_rank ts_max ts_min ts_mean ts_std'
  ).split(' '),
)
/**
 * The first group holds the indentation, whose length becomes the column of the diagnostic.
 */
const UNSAFE_IMPORT = /^(\s*)(?:import|from)\s+(?:os|sys|subprocess|socket|requests|shutil)\b/
const BLOCK_WITHOUT_COLON = /^\s*(?:def|class|if|elif|else|for|while)\b[^:]*$/
const CLOSERS: Record<string, string> = { '(': ')', '[': ']', '{': '}' }

/** Comments and the contents of strings become blanks, so that every position stays where it is. */
const bareLines = (code: string) =>
  code.replace(/"""[^]*?"""|'''[^]*?'''|"[^"\n]*"|'[^'\n]*'|#.*/g, (text) => text.replace(/[^\n]/gu, ' ')).split('\n')

/** The first bracket without its partner, or block without its colon. Columns count from 1. */
function syntaxFault(lines: string[]): { line: number; column: number; reason: string } | undefined {
  // Brackets still open, the innermost last. The stack lives on from line to line, since a bracket
  // may close further down.
  const open: { line: number; column: number; bracket: string }[] = []
  for (const [at, text] of lines.entries()) {
    // A line that continues an open bracket begins no statement, and one that leaves a bracket
    // open may have its colon later; neither is tested for a missing colon.
    const beginsStatement = open.length === 0
    for (const [place, bracket] of [...text].entries()) {
      const position = { line: at + 1, column: place + 1 }
      if (CLOSERS[bracket]) open.push({ ...position, bracket })
      else if (')]}'.includes(bracket) && CLOSERS[open.pop()?.bracket ?? ''] !== bracket) {
        return { ...position, reason: `unmatched '${bracket}'` }
      }
    }
    if (beginsStatement && open.length === 0 && BLOCK_WITHOUT_COLON.test(text)) {
      // The last visible character counts: `if x  # note` is blanked after the `x`, so the column
      // is 4.
      return { line: at + 1, column: text.trimEnd().length, reason: "expected ':'" }
    }
  }
  // Of several open brackets the innermost is reported: `f([` gives column 3.
  const last = open.pop()
  return last && { line: last.line, column: last.column, reason: `'${last.bracket}' was never closed` }
}

/** A rough imitation of the service's check; nothing here runs the code. */
export function checkSource(kind: AssetKind, type: CodeType, code: string): Diagnostic[] {
  const isFactor = kind === 'factor'
  if (!code.trim()) {
    return [{ code: 'EMPTY_CODE', message: isFactor ? 'factor code is required for analysis' : '策略源码不能为空' }]
  }
  const lines = bareLines(code)
  const fault = syntaxFault(lines)
  if (fault) {
    const { line, column, reason } = fault
    const message = isFactor ? `invalid factor code: line ${line}` : `策略代码语法错误：${reason}`
    return [{ code: 'SYNTAX_ERROR', message, line, column }]
  }
  if (type === 'formula') {
    // Each occurrence has its own diagnostic: an unknown `foo` in `foo + foo` is reported at
    // columns 1 and 7.
    return lines.flatMap((text, at) =>
      [...text.matchAll(/\b[A-Za-z_]\w*/g)]
        .filter(([name]) => !FORMULA_NAMES.has(name.toLowerCase()))
        .map(({ 0: name, index }) => ({
          code: 'UNKNOWN_IDENTIFIER',
          message: `unknown factor identifier: ${name}`,
          line: at + 1,
          column: index + 1,
        })),
    )
  }

  const diagnostics = lines.flatMap((text, at): Diagnostic[] => {
    const indent = UNSAFE_IMPORT.exec(text)?.[1].length
    if (indent === undefined) return []
    const message = isFactor
      ? 'python factor imports must use public NumPy, pandas or SciPy computational modules'
      : '策略只能导入公开数值模块或平台业务 API'
    // Coded diagnostics of strategies count bytes from 0.
    return [{ code: 'UNSAFE_IMPORT', message, line: at + 1, column: isFactor ? indent + 1 : indent }]
  })
  // The class must start its line and have `Factor` as its single base.
  if (isFactor && !lines.some((text) => /^class \w+\(Factor\)/.test(text))) {
    diagnostics.push({ code: 'INVALID_FACTOR', message: 'python factor must define one class inheriting Factor' })
  }
  if (!isFactor && !lines.some((text) => /^def initialize\(/.test(text))) {
    diagnostics.push({ code: 'MISSING_INITIALIZE', message: '策略必须定义同步函数 initialize(context)' })
  }
  return diagnostics
}

/** The line on which a run of this source fails: one that raises an exception. 0 when there is none. */
export const raisingLine = (code: string): number => bareLines(code).findIndex((text) => /^\s*raise\b/.test(text)) + 1

const DECLARATION = /(?:FACTOR|STRATEGY)_PARAMS\s*=\s*\{[^}]*\}/
/**
 * The first group keeps all that precedes the number, so a replacement leaves quotes and spacing
 * alone.
 */
const NUMBER_ENTRY = /(['"](\w+)['"]\s*:\s*)(-?\d+(?:\.\d+)?)/g

/** The numbers that the source declares in FACTOR_PARAMS or STRATEGY_PARAMS. */
export function declaredParameters(code: string): Record<string, number> {
  // Reads the raw code, because blanking would wipe out the quoted names. Without a declaration
  // there are no entries and the result is an empty object.
  const entries = [...(DECLARATION.exec(code)?.[0] ?? '').matchAll(NUMBER_ENTRY)]
  return Object.fromEntries(entries.map(([, , name, value]) => [name, Number(value)]))
}

/**
 * A name missing from `values` keeps its old number, and a name that the source doesn't declare is
 * ignored: `{'fast': 10, 'slow': 40}` with `fast` 5 becomes `{'fast': 5, 'slow': 40}`.
 */
export const withParameters = (code: string, values: Record<string, number>): string =>
  code.replace(DECLARATION, (declaration) =>
    declaration.replace(
      NUMBER_ENTRY,
      (_entry, head: string, name: string, old: string) => head + (values[name] ?? old),
    ),
  )
