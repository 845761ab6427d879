/*
 * Checks that a text parsed as it grows gives the same tree as the text parsed at once, that
 * unchanged blocks stay the same objects, and that the number of footnotes is capped. Trees are
 * compared through shapeOf, which keeps only type, content, hidden flag, attributes and children.
 */
import { expect, test } from 'vitest'
import { createGrowingDocument, type MarkdownNode } from './growing-document'
import { answerParser, fileParser } from './parser'

const shapeOf = ({ token, children }: MarkdownNode): unknown => [
  ...[token.type, token.content, token.hidden, token.attrs],
  children.map(shapeOf),
]

const TEXT = `# 标题

1. 一

2. 二
   - 嵌套

段落
| a | \`b|c\` |
|---|--:|
| 1 | 2 |

\`\`\`python
x = 1

# 不是标题
\`\`\`
副标题
---
> 引用
懒惰续行

    缩进

    代码

见[定义][d]与脚注[^1]，价格[注]。

[注]: 以上均为结算价

中间

结尾

[d]: https://a.com
[^1]: 注释
`

test.each([
  ['\n', answerParser],
  ['\r\n', fileParser],
])('a text that grows by the character parses like the same text given whole (%j)', (lineEnd, parser) => {
  const text = TEXT.replaceAll('\n', lineEnd)
  const parse = createGrowingDocument(parser)
  const prefixes = Array.from(text, (_, at) => text.slice(0, at + 1))
  // The last text does not continue the prefixes, so a replaced text is covered as well.
  for (const content of [...prefixes, '另一段文字']) {
    expect(parse(content).sections.flat().map(shapeOf), content).toEqual(
      createGrowingDocument(parser)(content).sections.flat().map(shapeOf),
    )
  }
})

test('finished blocks and sections keep their identity', () => {
  const parse = createGrowingDocument()
  const text = '段落\n\n'.repeat(40)
  const before = parse(text).sections
  const after = parse(`${text}更多`).sections
  // Forty paragraphs make sections of 24 and 16 blocks. The addition lengthens the second, which
  // becomes a new array but keeps its first block.
  expect(after[0]).toBe(before[0])
  expect(after[1][0]).toBe(before[1][0])
})

test.each([
  ['inline', '^[甲]'.repeat(600)],
  ['defined', Array.from({ length: 600 }, (_, at) => `[^${at}]\n\n[^${at}]: 甲\n\n`).join('')],
])('of too many %s footnotes, which would freeze the window, the last stay text', (_kind, text) => {
  const notes = answerParser.parse(text, {}).filter(({ type }) => type === 'footnote_open')
  expect(notes).toHaveLength(500)
})
