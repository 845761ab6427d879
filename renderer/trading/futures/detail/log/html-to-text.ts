export const LINE_END = '\r\n'

const COLUMN_GAP = '  '
const WIDE_CHARACTER = /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe4f\uff00-\uff60\uffe0-\uffe6]/

/** Columns that the text takes in a fixed-width font. */
const widthOf = (text: string) =>
  [...text].reduce((sum, character) => sum + (WIDE_CHARACTER.test(character) ? 2 : 1), 0)

/** A parsed document is inert: it runs no script and loads nothing. */
const parse = (html: string) => new DOMParser().parseFromString(html, 'text/html').body

const cellTexts = (cells: Iterable<Element>) => [...cells].map((cell) => cell.textContent.replace(/\s+/g, ' ').trim())

/** The first row is the header. The result starts on a line of its own. */
function alignedTable(rows: string[][]): string {
  const widths: number[] = []
  for (const row of rows) {
    for (const [column, cell] of row.entries()) widths[column] = Math.max(widths[column] ?? 0, widthOf(cell))
  }
  const [header, ...body] = rows.map((row) =>
    row
      .map((cell, column) => cell + ' '.repeat(widths[column] - widthOf(cell)))
      .join(COLUMN_GAP)
      .trimEnd(),
  )
  const rule = widths.map((width) => '-'.repeat(width)).join(COLUMN_GAP)
  return ['', header, rule, ...body].join(LINE_END)
}

/** An HTML log message as plain text; of a message with a table, only the first table. */
export function htmlToText(html: string): string {
  const page = parse(html)
  const table = page.querySelector('table')
  if (table) {
    const header = cellTexts(table.querySelectorAll('thead :is(th, td)'))
    const body = [...table.tBodies].flatMap(({ rows }) => [...rows].map(({ cells }) => cellTexts(cells)))
    const rows = header.length > 0 ? [header, ...body] : body
    return rows.length > 0 ? alignedTable(rows) : page.textContent.trim()
  }
  const withLineFeeds = html.replace(/<br\b[^>]*>|<\/(?:p|div|tr|li|h[1-6])\s*>/gi, '\n')
  return parse(withLineFeeds)
    .textContent.replace(/[ \t]+\n/g, '\n')
    .trim()
}
