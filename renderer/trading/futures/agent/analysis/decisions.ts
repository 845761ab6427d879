/*
 * Renders an agent's proposed trades as HTML: up to four as cards, more as a table whose rows
 * after the fifth are marked hidden behind an expander. Entries arrive as unknown values, become
 * records in renderDecisionsTable, and are read through fieldText, which ignores the case of keys.
 * The helpers build strings, so agent text is escaped where it enters, in badge, amountHtml,
 * textHtml, card and the table head, while element inserts its content as it is.
 */
import { recordOf, type Fields } from '@/renderer/trading/api/fields'
import { escapeHtml } from '@/common/html'
import { exactText } from '@/renderer/trading/api/exact-json'
import { POWER } from '@/renderer/utils/markdown-parser'

/** One proposed trade: `action`, `symbol`, `amount` and `remark` in any letter case, and any further keys. */
type AgentDecision = Fields

const MOST_CARDS = 4
/**
 * One more than MOST_CARDS, so a table of five shows in full and the expander first appears with
 * six.
 */
const VISIBLE_ROWS = 5

const ACTION_LABELS = new Map([
  ['buy_open', '买开'],
  ['buy_close', '买平'],
  ['sell_open', '卖开'],
  ['sell_close', '卖平'],
])

/**
 * The order here is also the order of the columns, since columnsOf starts from these keys.
 */
const COLUMN_LABELS = new Map([
  ['action', '操作'],
  ['symbol', '标的'],
  ['amount', '数量'],
  ['remark', '备注'],
])

/**
 * The lookahead keeps a match from starting at a power. In "0.99**365，**稳**" only 稳 turns bold.
 */
const BOLD = new RegExp(`(?!${POWER.source})\\*\\*([^]+?)\\*\\*`, 'gu')

const amountFormat = new Intl.NumberFormat('en-US')

const element = (tag: string, classes: string, html = '') => `<${tag} class="${classes}">${html}</${tag}>`

/**
 * A key in the exact case wins over one that differs in case; a missing key or a null value gives
 * an empty text.
 */
function fieldText(decision: AgentDecision, name: string): string {
  const keys = Object.keys(decision)
  const key = keys.includes(name) ? name : keys.find((each) => each.toLowerCase() === name.toLowerCase())
  return key === undefined ? '' : exactText(decision[key] ?? '')
}

function sideOfAction(word: string) {
  // Tested before sell, so a word containing both counts as a buy.
  if (word.includes('buy')) return { tone: 'is-buy', label: '买' }
  if (word.includes('sell')) return { tone: 'is-sell', label: '卖' }
  return { tone: 'is-neutral', label: undefined }
}

function badge(className: string, action: string): string {
  const name = action.trim()
  const word = name.toLowerCase()
  const side = sideOfAction(word)
  // From exact to general: "BUY_OPEN" gives 买开, a bare "sell" gives 卖, "hold" keeps its own text,
  // and an empty action gives "-".
  const label = ACTION_LABELS.get(word) ?? side.label ?? (name || '-')
  return element('span', `${className} ${side.tone}`, escapeHtml(label))
}

function amountHtml(amount: string): string {
  const text = amount.trim()
  // Only plain decimals are grouped, as "1234567.50" to "1,234,567.5"; a text such as "2手" stays
  // as written.
  return escapeHtml(/^-?\d+(\.\d+)?$/.test(text) ? amountFormat.format(Number(text)) : text)
}

/**
 * Escaping comes first; done last, it would also escape the br and strong tags added here. A
 * backslash followed by n, left over from double escaping, breaks the line too.
 */
const textHtml = (text: string) =>
  escapeHtml(text)
    .replace(/\r?\n|\\n/g, '<br>')
    .replace(BOLD, '<strong>$1</strong>')

function card(decision: AgentDecision, index: number): string {
  // Without a symbol the card shows its position, counted from 1.
  const symbol = fieldText(decision, 'symbol').trim() || `#${index + 1}`
  const top =
    badge('analysis-decision-card-badge', fieldText(decision, 'action')) +
    element('span', 'analysis-decision-card-symbol', escapeHtml(symbol))
  const amount =
    element('span', 'analysis-decision-card-amount-label', '数量') +
    element('span', 'analysis-decision-card-amount-value', amountHtml(fieldText(decision, 'amount'))) +
    element('span', 'analysis-decision-card-amount-unit', '笔')
  const parts = [
    element('div', 'analysis-decision-card-top', top),
    element('div', 'analysis-decision-card-amount-row', amount),
    element('div', 'analysis-decision-card-divider'),
    element('div', 'analysis-decision-card-remark', textHtml(fieldText(decision, 'remark').trim())),
  ]
  return element('div', 'analysis-decision-card', parts.join(''))
}

/** The known columns first, then the others as first seen. Keys that differ only in case share a column. */
function columnsOf(decisions: AgentDecision[]): string[] {
  const keys = decisions.flatMap((decision) => Object.keys(decision))
  const names = new Set([...COLUMN_LABELS.keys(), ...keys.map((key) => key.toLowerCase())])
  // A known column that no decision uses drops out through the empty array. Keys 价 and action give
  // action, then 价.
  return [...names].flatMap((name) => keys.find((key) => key.toLowerCase() === name) ?? [])
}

function cell(decision: AgentDecision, column: string): string {
  const text = fieldText(decision, column)
  const name = column.toLowerCase()
  if (name === 'action') return badge('analysis-decision-table-badge', text)
  return name === 'amount' ? element('span', 'analysis-decision-table-amount', amountHtml(text)) : textHtml(text)
}

function expanderRow(hiddenCount: number, columnCount: number): string {
  const label = `<span aria-hidden="true">▾</span>展开剩余 ${hiddenCount} 笔`
  const summary = element('summary', 'analysis-decisions-table-more-summary', label)
  const more = element('details', 'analysis-decisions-table-more', summary)
  return element('tr', 'analysis-decisions-table-expand-row', `<td colspan="${columnCount}">${more}</td>`)
}

function table(decisions: AgentDecision[]): string {
  const columns = columnsOf(decisions)
  // Happens when no entry has any key; the caller then gets "" as for an empty list.
  if (columns.length === 0) return ''
  const head = columns.map((column) => `<th>${escapeHtml(COLUMN_LABELS.get(column.toLowerCase()) ?? column)}</th>`)
  const rows = decisions.map((decision, index) => {
    const cells = columns.map((column) => `<td>${cell(decision, column)}</td>`).join('')
    // The index counts from 0, so the first hidden row is the sixth.
    return index < VISIBLE_ROWS ? `<tr>${cells}</tr>` : element('tr', 'analysis-decisions-table-hidden-row', cells)
  })
  // The count is taken before the insertion: with 7 rows the expander lands after the fifth and
  // announces 2.
  if (rows.length > VISIBLE_ROWS) rows.splice(VISIBLE_ROWS, 0, expanderRow(rows.length - VISIBLE_ROWS, columns.length))
  const content = `<thead><tr>${head.join('')}</tr></thead><tbody>${rows.join('')}</tbody>`
  return element(
    'div',
    'analysis-decisions-table-card',
    element('div', 'analysis-decisions-table-title', '执行决策') +
      element('div', 'analysis-decisions-table-wrap', element('table', 'analysis-decisions-table', content)),
  )
}

/** Cards for a few decisions, a table for more; "" for none. */
export function renderDecisionsTable(list: readonly unknown[]): string {
  const decisions = list.map((decision) => recordOf(decision))
  if (decisions.length === 0) return ''
  if (decisions.length > MOST_CARDS) return table(decisions)
  const single = decisions.length === 1 ? ' analysis-decisions-card-grid--single' : ''
  return element('div', `analysis-decisions-card-grid${single}`, decisions.map(card).join(''))
}

/**
 * Both arguments must be finished HTML, because nothing is escaped here; either may be empty.
 */
export const decisionBlock = (analysisHtml: string, decisionsHtml: string) =>
  element('div', 'analysis-decisions-block', analysisHtml + decisionsHtml)
