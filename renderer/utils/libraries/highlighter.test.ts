/*
 * Checks which code highlightCode colours and which it returns without colours because of its
 * language, its length or one endless word.
 */
import { beforeAll, expect, test } from 'vitest'
import { highlightCode, loadHighlighter } from './highlighter'

beforeAll(loadHighlighter)

/**
 * A line has 14 characters, so 500 of them (7,000) still get colours in one named language and 600
 * (8,400) don't.
 */
const LINE = 'x = "买入"  # 1\n'

test.each<[name: string, hasColours: boolean, code: string, language: string | string[]]>([
  ['a long script', true, LINE.repeat(500), 'python'],
  ['a script in one of several languages', true, LINE.repeat(100), ['python', 'json']],
  ['code in an unknown language', false, LINE, 'pascal'],
  // These would freeze the window.
  ['an endless script', false, LINE.repeat(600), 'python'],
  ['a very long script in one of several languages', false, LINE.repeat(200), ['python', 'json']],
  ['a very long table of settings', false, LINE.repeat(200), 'TOML'],
  ['an endless word', false, LINE + '$'.repeat(2000), 'java'],
])('%s has colours: %s', (_, hasColours, code, language) => {
  // Code left plain gives undefined, which has to count as "no colours" here.
  expect(highlightCode(code, language)?.includes('hljs-string') ?? false).toBe(hasColours)
})
