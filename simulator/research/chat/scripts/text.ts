/** A message in one line, without the URLs of its references. */
export function shorten(text: string, length = 40): string {
  const line = text
    .replace(/\[((?:\\.|[^\]\\])*)\]\([^)]*\)/g, (_, label: string) => label.replace(/\\(.)/g, '$1'))
    .replace(/\s+/g, ' ')
    .trim()
  return [...line].length > length ? `${[...line].slice(0, length).join('')}…` : line
}

export const percent = (share: number): string => `${(share * 100).toFixed(2)}%`

export const signed = (value: number, digits = 2): string => `${value > 0 ? '+' : ''}${value.toFixed(digits)}`

/** `head` lists the column titles with commas between them. All columns but the first are right-aligned. */
export function table(head: string, rows: string[][]): string {
  const titles = head.split(',')
  const line = (cells: string[]) => `| ${cells.join(' | ')} |`
  return [line(titles), line(titles.map((_, at) => (at === 0 ? '---' : '---:'))), ...rows.map(line)].join('\n')
}

export const codeBlock = (language: string, code: string) => `\`\`\`${language}\n${code.trimEnd()}\n\`\`\``

export const paragraphs = (...texts: string[]) => texts.join('\n\n')
