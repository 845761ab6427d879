/*
 * Checks what the parser makes of typical text about finance. Signs of arithmetic, stock names and
 * ranges must stay text, while real emphasis next to them is still marked up. Further cases cover
 * ">" as a comparison or a quotation, and table rows with more "|" than columns.
 */
import { expect, test } from 'vitest'
import { createMarkdownParser } from './markdown-parser'

const parser = createMarkdownParser({ breaks: true })

test.each([
  '3500*10*12%',
  '(5200-5100)*10*(1-3%)',
  '(平仓价-开仓价)*合约乘数*手数',
  '买入*ST中天与*ST海航',
  '*ST中天*',
  '3~~5%，回落到2~~3%',
  '1%~~2%，回落到0%~~1%',
  '-3%~~-5%，3500元~~3600元',
  '“平仓价”*10*“手数”',
  '2 *3*4',
  '1.01**365 = 37.8，0.99**365 = 0.03',
  '1.01**365,约37.8,0.99**365,约0.03',
])('%s keeps its signs', (text) => {
  // Inline rendering adds no paragraph around the text, so unchanged text comes back identical.
  expect(parser.renderInline(text)).toBe(text)
})

test.each([
  ['*注：*数据', '<em>注：</em>数据'],
  ['(*p*值，*R*²)', '(<em>p</em>值，<em>R</em>²)'],
  ['**重点：**3*4*5', '<strong>重点：</strong>3*4*5'],
  ['**买入*ST中天**', '<strong>买入*ST中天</strong>'],
  ['`close`*3*`lots`', '<code>close</code>*3*<code>lots</code>'],
  ['原价~~100~~90', '原价<s>100</s>90'],
  ['2**10 = 1024，共**3**次', '2**10 = 1024，共<strong>3</strong>次'],
  ['买入IF2512**2手**，卖出**AU2604**1手', '买入IF2512<strong>2手</strong>，卖出<strong>AU2604</strong>1手'],
  ['A50**1.8%**，RB2605**3,450～3,500**元', 'A50<strong>1.8%</strong>，RB2605<strong>3,450～3,500</strong>元'],
])('%s is still marked up', (text, html) => {
  expect(parser.renderInline(text)).toBe(html)
})

/**
 * Lists the opening tags of blocks in document order. Inline tokens are nested in their parents
 * and not visited, so emphasis never shows up here.
 */
const tagsOf = (text: string) => parser.parse(text, {}).flatMap(({ tag, nesting }) => (nesting > 0 ? tag : []))

test.each([
  ['- >70：超买\n- > 30：中性', 'ul li p li p'],
  ['- >-5%\n- >MA20\n- > $100', 'ul li p li p li p'],
  ['RSI\n\n>=70：超买', 'p p'],
  ['- > 引用', 'ul li blockquote p'],
  ['- RSI\n  >70', 'ul li p blockquote p'],
  ['>2024年\n>1. 甲', 'blockquote p ol li p'],
  ['重点\n-', 'p'],
])('the blocks of %j are %s', (text, tags) => {
  expect(tagsOf(text).join(' ')).toBe(tags)
})

/**
 * Reads the cells of each table row, the head first, as HTML. Text without a table gives an empty
 * list.
 */
const rowsOf = (text: string) =>
  [...parser.render(text).matchAll(/<tr>(.*?)<\/tr>/gs)].map(([, row]) =>
    Array.from(row.matchAll(/<t[hd].*?>(.*?)<\/t/g), ([, cell]) => cell),
  )

test.each([
  ['| 突破 | `(a > 1) | (b < 2)` |', ['突破', '<code>(a &gt; 1) | (b &lt; 2)</code>']],
  ['| `a|b` | |', ['<code>a|b</code>', '']],
  ['| `a|b` |', ['`a', 'b`']],
  ['|1|2| |', ['1', '2']],
  ['| 1 | 2 | 3 | |', ['1', '2 | 3']],
  ['1 | 2 | 3', ['1', '2 | 3']],
  ['| 对冲 | |Δ| |', ['对冲', '|Δ|']],
  ['| `a|b` | 1 \\| 2 | 3 |', ['<code>a|b</code>', '1 | 2 | 3']],
])('in a table of two columns, the row %j shows all its text', (row, cells) => {
  // Row 0 is the head. The row under test has index 1.
  expect(rowsOf(`| 甲 | 乙 |\n|---|:--|\n${row}`)[1]).toEqual(cells)
})

test('a "|" in the code of its head makes a table only once the rule has arrived whole', () => {
  const head = '| `a|b` | 乙 |\n|---|---|'
  // Without a line break the rule may still grow. Until then the head counts as three cells
  // against two columns, and there is no table.
  expect(rowsOf(head)).toEqual([])
  expect(rowsOf(`${head}\n`)).toEqual([['<code>a|b</code>', '乙']])
  // The rule grew to three columns, so the "|" between the backticks does separate cells.
  expect(rowsOf(`${head}---|\n`)).toEqual([['`a', 'b`', '乙']])
  // With no code in the head to explain its third cell, the columns don't match and no table
  // results.
  expect(rowsOf('| 甲 | 乙 | 丙 |\n|---|---|\n')).toEqual([])
})
