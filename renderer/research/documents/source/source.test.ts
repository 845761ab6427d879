/*
 * Checks which names may serve as file names for factors and strategies, and how diagnostics with
 * a line and column turn into character ranges of the source for the editor.
 */
import { expect, it } from 'vitest'
import { validateFactorName, validateStrategyName } from './asset-names'
import { toEditorValidation } from './editor-validation'

it('refuses names that are unsafe as file names', () => {
  const refused = ['', ' a', 'a\u3000', 'a\tb', 'a/b', 'a\\b', '..', 'x.PY', '\ud800', '名'.repeat(201)]
  expect(refused.filter((name) => !validateFactorName(name) || !validateStrategyName(name))).toEqual([])
  // Length counts whole characters: 200 emoji pass although they take 400 UTF-16 units.
  expect(validateFactorName('😀'.repeat(200))).toBeNull()
  expect(validateFactorName('m.formula')).toContain('因子名称无效')
  expect(validateStrategyName('m.formula')).toBeNull()
})

// The second line starts at offset 2 once CRLF is normalized.
const SOURCE = 'a\r\n你好 os_1.😀x  '

// With a strategy's UNSAFE_IMPORT the column counts bytes: byte 7 is the o, after six bytes of 你好
// and a blank, hence column 4. Byte 4 lies inside 好, so just the line is left.
it.each([
  ['factor', { code: 'UNSAFE_IMPORT', line: 2, column: 5 }, { line: 2, column: 5, from: 5, to: 9 }],
  ['strategy', { code: 'UNSAFE_IMPORT', line: 2, column: 7 }, { line: 2, column: 4, from: 5, to: 9 }],
  ['strategy', { code: 'UNSAFE_IMPORT', line: 2, column: 4 }, { line: 2 }],
  ['strategy', { code: 'SYNTAX_ERROR', line: 2, column: 9 }, { line: 2, column: 9, from: 10, to: 12 }],
  ['strategy', { line: 1, column: 2 }, { line: 1, column: 2, from: 1, to: 1 }],
  ['strategy', { line: 1, column: 3 }, { line: 1 }],
  ['factor', { line: 2, column: null }, { line: 2, from: 2, to: 13 }],
  ['factor', { line: 3, column: 1 }, {}],
] as const)('places a %s diagnostic %j', (kind, entry, position) => {
  // Entries without a message, and null, are left out.
  const validation = { status: 'invalid', diagnostics: [{ message: 'm', ...entry }, { line: 1 }, null] }
  expect(toEditorValidation(SOURCE, validation, kind)).toEqual({
    status: 'invalid',
    sourceCode: SOURCE,
    diagnostics: [{ message: 'm', code: 'code' in entry ? entry.code : undefined, ...position }],
  })
})
