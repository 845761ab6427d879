/*
 * Checks how an agent's result, from strict JSON to loose fragments in prose, becomes HTML. Most
 * cases reduce the HTML to its words and compare those, so they pin content and order but not the
 * markup. Others make sure that tags in agent text stay escaped, that streaming shows only settled
 * text, and where cards give way to a table.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { loadHighlighter } from '@/renderer/utils/libraries/highlighter'
import { renderAnalysisStreamHtml } from './analysis-field'
import { renderDecisionsTable } from './decisions'
import { renderAnalysisHtml } from './render-analysis'

// An empty module takes the place of the HTTP layer, which these renderings do not need.
vi.mock('@/renderer/shell/http', () => ({}))
// Loaded once beforehand, because rendering is synchronous and cannot wait for it.
beforeAll(loadHighlighter)

/**
 * Each run of tags and whitespace becomes one space, which is why the expected texts have gaps
 * where an element began or ended, as around the bold word in BUY_CARD.
 */
const words = (html: string) => html.replace(/(<[^>]+>|\s)+/g, ' ').trim()
/**
 * Covers several rules at once: an upper-case action, a trailing zero that formatting drops, bold
 * text and escaped apostrophes.
 */
const BUY = { action: 'BUY_OPEN', symbol: 'AU', amount: '1234567.50', remark: "it's **低**, isn't it" }
const BUY_CARD = '买开 AU 数量 1,234,567.5 笔 it&#39;s 低 , isn&#39;t it'

test.each([
  ['strict JSON', JSON.stringify({ analysis: '加仓', decisions: [BUY] }), `加仓 ${BUY_CARD}`],
  ['loose JSON', `{analysis: '减\\n仓', Decisions: [{Action: 'sell', amount: '2手',},],}`, '减 仓 卖 #1 数量 2手 笔'],
  ['the deeper result', JSON.stringify({ analysis: '外', decisions: [], data: { analysis: 7, decisions: null } }), '7'],
  [
    'a result in prose',
    `先 {"analysis": "观望", "decisions": [{action: 'hold' symbol: 'AG' amount: 3}] } 后`,
    '先 观望 hold AG 数量 3 笔 后',
  ],
  ['an unquoted analysis', '{analysis: 无\n<i>', '{analysis: 无 &lt;i&gt;'],
  ['a long order id', '{"analysis": {"id": 1234567890123456789}}', '{ &quot;id&quot; : 1234567890123456789 }'],
  [
    'a long order id in a decision',
    '{"analysis": "撤单", "decisions": [{"remark": 1234567890123456789}]}',
    '撤单 - #1 数量 笔 1234567890123456789',
  ],
  [
    'powers in a decision',
    '{"analysis": "复利", "decisions": [{"remark": "1.01**365，0.99**365，**稳**"}]}',
    '复利 - #1 数量 笔 1.01**365，0.99**365， 稳',
  ],
  [
    'bold text beside figures in a decision',
    '{"analysis": "换月", "decisions": [{"remark": "IF2512**2手**，2**10 = 1024，**沪深300**5日涨幅"}]}',
    '换月 - #1 数量 笔 IF2512 2手 ，2**10 = 1024， 沪深300 5日涨幅',
  ],
  [
    'a long analysis',
    JSON.stringify({ analysis: '长'.repeat(7000), decisions: BUY }),
    `${'长'.repeat(7000)} ${BUY_CARD}`,
  ],
])('reads %s', (_, text, shown) => {
  expect(words(renderAnalysisHtml(text))).toBe(shown)
})

test.each([
  'analysis-decisions-block <img src=x>',
  '<table class="analysis-decisions-table"><img src=x> decisions: [',
  `<img src=x> analysis decisions=[{'symbol': '<img>', 'action': '<img>', 'amount': '<img>', 'remark': '<img>'}] <img>`,
  JSON.stringify({ analysis: '<img>', decisions: Array(5).fill({ '<img>': '<img>' }) }),
])('%s never becomes markup', (text) => {
  // Both checks are needed: the text must still be shown, and it must not appear as a tag.
  expect(renderAnalysisHtml(text)).toContain('&lt;img')
  expect(renderAnalysisHtml(text)).not.toContain('<img')
})

test('a streaming result shows only the settled part of its analysis', () => {
  // The bold mark before the last character is still open, so everything from it on is held back.
  expect(words(renderAnalysisStreamHtml('{"analysis": "价差\\n扩大 **加'))).toBe('价差 扩大')
  expect(words(renderAnalysisStreamHtml('{"analysis": "加仓", "decisions": [{"action": "buy'))).toBe('加仓')
})

test('more than four decisions make a table, which hides its rows after the fifth', () => {
  // The action comes second in each object but first in the table, and an empty action shows as a
  // dash.
  const decisions = ['buy_close', 'sell_open', 'sell_close', 'buy_open', ''].map((action, at) => ({ 价: at, action }))
  expect(words(renderDecisionsTable(decisions))).toBe('执行决策 操作 价 买平 0 卖开 1 卖平 2 买开 3 - 4')
  // The sixth entry, though null, still counts as a row and is the one that gets hidden.
  expect(renderDecisionsTable([...decisions, null])).toMatch(/展开剩余 1 笔.*analysis-decisions-table-hidden-row/)
})
