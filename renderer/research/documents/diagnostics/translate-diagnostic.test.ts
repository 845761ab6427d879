/*
 * Checks translateServerDiagnostic against fixed rows of locale, code and message, then against
 * the issues that the real parameter validators return for an empty form.
 */
import { expect, test } from 'vitest'
import {
  validateBacktestParameters,
  validateFactorAnalysisParameters,
} from '@/renderer/research/results/parameters/validation'
import { translateServerDiagnostic } from './translate-diagnostic'

// A message counts only under its own code: the text known under EMPTY_CODE gets the marked
// fallback under UNSAFE_CALL. The `$&` row shows that text from the message is not read as a
// replacement pattern, and `constructor` that a name inherited from Object.prototype finds no
// table.
test.each([
  ['zh-CN', 'INVALID_FACTOR', 'unsupported factor constant', 'unsupported factor constant'],
  ['en', 'EMPTY_CODE', '策略源码不能为空', 'Strategy source code is required.'],
  ['zh-TW', 'EMPTY_CODE', 'factor code is required for analysis', '分析需要因子程式碼。'],
  ['en', 'UNSAFE_CALL', '策略源码不能为空', 'Untranslated server diagnostic (original): 策略源码不能为空'],
  [
    'zh-TW',
    'INVALID_FACTOR_PARAMS',
    'FACTOR_PARAMS numeric values must be finite',
    'FACTOR_PARAMS 數值必須是有限數字。',
  ],
  ['en', 'SYNTAX_ERROR', 'invalid factor code: line 12', 'Invalid factor syntax on line 12.'],
  ['en', 'UNKNOWN_IDENTIFIER', 'unknown factor identifier: $&', 'Unknown factor identifier: $&'],
  [
    'en',
    'MARKET_API_MISMATCH',
    'HK 策略请使用 a；不支持导入 b',
    'HK strategies should use a; importing b is not supported.',
  ],
  ['zh-TW', 'constructor', 'name', '未翻譯的伺服器診斷（原文）： name'],
] as const)('%s %s: %s', (locale, code, message, expected) => {
  expect(translateServerDiagnostic({ code, message }, locale)).toBe(expected)
})

test('the issues of an empty form are translated in every market', () => {
  const issues = ['stock', 'etf', 'future', 'hk'].flatMap((market) => [
    ...validateFactorAnalysisParameters({}, market),
    ...validateBacktestParameters({}, market),
  ])
  // `Untranslated` opens the English fallback, so one missing entry in any market fails the test.
  expect(issues.map((issue) => translateServerDiagnostic(issue, 'en')).join()).not.toContain('Untranslated')
})
