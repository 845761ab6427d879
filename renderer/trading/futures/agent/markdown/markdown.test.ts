/*
 * Pins the text pipeline from raw agent output to HTML. The tables of cases call string functions
 * directly: what is held back while a text streams, and how escapes, JSON and code are rewritten.
 * The later tests run the whole path of a finished log or a user message and check the markup that
 * comes out.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { loadHighlighter } from '@/renderer/utils/libraries/highlighter'
import { buildSkillLogMarkdownStream, fenceJsonAndArraysInMarkdownText, splitInlineFences } from './code-fences'
import { unescapeSseString } from './escapes'
import { renderLogHtml, renderUserMessageHtml, settledPart } from './render'

// The base address ends in a slash on purpose: renderUserMessageHtml strips it before adding
// "/media/a.png", so the expected source has a single slash there.
vi.mock('@/renderer/shell/http', () => ({ getAgentApiBase: () => 'http://agent/' }))
// The log test expects a highlighted keyword, which the plain-text fallback for code would not
// give.
beforeAll(loadHighlighter)

const TABLE = '| a | b |\n| --- | --- |\n| 1 | 2 |'
/**
 * The blank lines on both sides let a block stand alone even when it is cut out of the middle of a
 * sentence.
 */
const block = (language: string, code: string) => `\n\n\`\`\`${language}\n${code}\n\`\`\`\n\n`

// A construct still open at the end is cut where it begins: in "前文\n```py\nx = 1" the fence starts
// at index 3, so three characters stay. Marks inside a closed fence do not count, and the "**" of
// "1.01**365" opens no bold text, so the cut falls at the later "**加".
test.each([
  ['前文\n```py\nx = 1', '前文\n'],
  ['```\n**\n```\n后文', '```\n**\n```\n后文'],
  ['前文 `x', '前文 '],
  ['**稳** 和 **加', '**稳** 和 '],
  ['1.01**365 约 37.8，**加', '1.01**365 约 37.8，'],
  ['**沪深300**5日涨幅，IF2512**2', '**沪深300**5日涨幅，IF2512'],
  ['IF2512**2手**，IC2512**3,', 'IF2512**2手**，IC2512'],
  ['IF2512**2手**，IC2512**3*', 'IF2512**2手**，IC2512'],
  ['波动率 = 252**0.5\n#', '波动率 = 252**0.5'],
  ['前文\n## ', '前文'],
  ['前文\n多 | 空\n后文', '前文'],
  [`前文\n\n### 持仓\n\n${TABLE}\n\n后文`, '前文'],
  [`前文\n${TABLE}`, '前文'],
])('while %j streams, %j is shown', (text, shown) => {
  expect(settledPart(text)).toBe(shown)
})

// 1234567890123456789 lies beyond the integers a JavaScript number holds exactly, so digits must
// be carried over as text, as must "3500.50" and "-1E2". "[2026-01-05]" is not valid JSON and
// stays as it is. In the escape case, 110000 is above the last code point, so that sequence is
// kept.
test.each([
  [unescapeSseString, String.raw`\\n\u4e70\\u{1F600}\u{110000}\"`, '\n买😀\\u{110000}"'],
  [fenceJsonAndArraysInMarkdownText, '前{"a":"}"}后', `前${block('json', '{\n  "a": "}"\n}')}后`],
  [
    fenceJsonAndArraysInMarkdownText,
    '{"order":1234567890123456789,"price":[3500.50,-1E2,7],"name":"\\u4e701.50"}',
    block(
      'json',
      '{\n  "order": 1234567890123456789,\n  "price": [\n    3500.50,\n    -1E2,\n    7\n  ],\n  "name": "买1.50"\n}',
    ),
  ],
  [fenceJsonAndArraysInMarkdownText, '[2026-01-05]', '[2026-01-05]'],
  [fenceJsonAndArraysInMarkdownText, '[tag [1]]', `[tag ${block('json', '[\n  1\n]')}]`],
  [fenceJsonAndArraysInMarkdownText, '[] ```\n{"a":1}\n``` [1, 2', '[] ```\n{"a":1}\n``` [1, 2'],
  [buildSkillLogMarkdownStream, String.raw`run(code="a\nprint(\"b`, `run(${block('python', 'a\nprint("b')}`],
  [buildSkillLogMarkdownStream, `run(code='a', timeout=3)`, `run(${block('python', 'a')}`],
  [splitInlineFences, '看 ```py\nx', '看 \n\n```py\nx'],
])('%o rewrites %j', (rewrite, text, result) => {
  expect(rewrite(text)).toBe(result)
})

test('a text of open brackets is not searched for JSON to its end from each of them', () => {
  // A scan to the end from each bracket would take about 20,000 × 20,000 / 2 = 200 million steps.
  const text = `${'['.repeat(20_000)}{"a":1}`
  expect(fenceJsonAndArraysInMarkdownText(text)).toBe(text)
})

test('a finished log shows its table, code and tags, but no markup, link or image of its own', () => {
  // The trailing "[unfin" looks like a tag that is still arriving, which renderLogHtml drops even
  // from a finished log.
  const text = `[风控] <a href="x">甲</a> [乙](http://x) ![图](/media/a.png)\n\n${TABLE}\n后文\n\`\`\`py\nimport os\n\`\`\`\n[unfin`
  const html = renderLogHtml(text, undefined, false)
  expect(html).toContain('<span style="color:#0055ff;">[风控]</span> &lt;a href')
  // The paragraph after the table shows that the line "后文" was not read as a further row.
  expect(html).toMatch(/<div class="md-table-wrap"><table>[^]*<td>2<\/td>[^]*<\/table><\/div>\n<p>后文/)
  expect(html).toContain('<pre class="hljs"><code><span class="hljs-keyword">import</span>')
  expect(html).not.toMatch(/<a |<img|unfin/)
})

test('codes and quotes stay as the agent wrote them', () => {
  expect(renderLogHtml('玉米(C)2605 +-1 ... "多"', undefined, false)).toContain('玉米(C)2605 +-1 ... &quot;多&quot;')
})

test("the user's text stays text, apart from its images", () => {
  const html = renderUserMessageHtml('<b>看\n/media/a.png"onerror="x https://h/b.JPG?v=1&w=2')
  // Folds each image into "{source for alt}" to keep the expectation readable. The escaped quote
  // ends the first URL, so "onerror" stays text, while "&amp;" continues the query of the second.
  expect(html.replace(/<img [^>]*src="([^"]*)" alt="([^"]*)"[^>]*>/g, '{$1 for $2}')).toBe(
    '&lt;b&gt;看<br>{http://agent/media/a.png for /media/a.png}&quot;onerror=&quot;x ' +
      '{https://h/b.JPG?v=1&amp;w=2 for https://h/b.JPG?v=1&amp;w=2}',
  )
})
