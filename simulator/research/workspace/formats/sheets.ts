/*
 * Writes and reads Excel workbooks, and turns the bytes of CSV or TSV files into rows. Both
 * readers give rows of `Cell`, with `null` for an empty one. For a delimited file, `decodeText`
 * has to come first, since `readDelimited` works on text. The writer puts strings straight into
 * their cells, while the reader also understands the shared string table.
 */
import { Refusal } from '../../refusal'
import {
  attribute,
  elements,
  escapeXml,
  packOfficeFile,
  RELATIONS,
  relationships,
  textIn,
  unpackOfficeFile,
} from './xml'

export type Cell = string | number | null

export interface Sheet {
  name: string
  rows: Cell[][]
}

const NAMESPACE = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'

/**
 * There is no zero digit in column names, hence the `- 1`: 25 gives Z, 26 gives AA and 27 gives
 * AB.
 */
export const columnName = (index: number): string =>
  (index < 26 ? '' : columnName(Math.floor(index / 26) - 1)) + String.fromCharCode(65 + (index % 26))

/**
 * The reverse of `columnName`, ignoring the row number: `AB12` gives 1 * 26 + 2 = 28, less 1 is
 * 27.
 */
const columnIndex = (reference: string) =>
  [...reference.replace(/\d/g, '')].reduce((index, letter) => index * 26 + letter.charCodeAt(0) - 64, 0) - 1

export function writeWorkbook(sheets: Sheet[]): Buffer {
  const listed = sheets.map(({ name }, index) => {
    return `<sheet name="${escapeXml(name)}" sheetId="${index + 1}" r:id="rId${index + 1}"/>`
  })
  const fileOf = (index: number) => `worksheets/sheet${index + 1}.xml`
  return packOfficeFile([
    {
      path: 'xl/workbook.xml',
      type: 'spreadsheetml.sheet.main',
      data: `<workbook xmlns="${NAMESPACE}" xmlns:r="${RELATIONS}"><sheets>${listed.join('')}</sheets></workbook>`,
    },
    { path: 'xl/_rels/workbook.xml.rels', data: relationships(sheets.map((_, at) => ['worksheet', fileOf(at)])) },
    ...sheets.map(({ rows }, index) => ({
      path: `xl/${fileOf(index)}`,
      type: 'spreadsheetml.worksheet',
      data: `<worksheet xmlns="${NAMESPACE}"><sheetData>${rows.map(writeRow).join('')}</sheetData></worksheet>`,
    })),
  ])
}

function writeRow(cells: Cell[], row: number): string {
  const written = cells.map((cell, column) => {
    const open = `<c r="${columnName(column)}${row + 1}"`
    // Empty cells are left out. The others keep their place because each carries its own
    // reference.
    if (cell === null) return ''
    return typeof cell === 'number'
      ? `${open}><v>${cell}</v></c>`
      : `${open} t="inlineStr"><is><t>${escapeXml(cell)}</t></is></c>`
  })
  return `<row r="${row + 1}">${written.join('')}</row>`
}

/** Values only: formats are ignored, so a date shows as its serial number. */
export function readWorkbook(bytes: Buffer): Sheet[] {
  const files = unpackOfficeFile(bytes)
  const listed = elements(files['xl/workbook.xml'] ?? '', 'sheet')
  // A package without a workbook part ends up here too, since its missing XML is read as empty
  // text.
  if (listed.length === 0) throw new Refusal(422, 'INVALID_DOCUMENT')
  const shared = elements(files['xl/sharedStrings.xml'] ?? '', 'si').map(({ inner }) => textIn(inner, 't'))
  // Sheets are matched to files by position, and one without a file gets no rows.
  return listed.map(({ attributes }, index) => ({
    name: attribute(attributes, 'name'),
    rows: elements(files[`xl/worksheets/sheet${index + 1}.xml`] ?? '', 'row').map(({ inner }) =>
      readRow(inner, shared),
    ),
  }))
}

function readRow(xml: string, shared: string[]): Cell[] {
  const cells: Cell[] = []
  for (const { attributes, inner } of elements(xml, 'c')) {
    const [reference, type, value] = [attribute(attributes, 'r'), attribute(attributes, 't'), textIn(inner, 'v')]
    const ownText = type === 'inlineStr' ? textIn(inner, 't') : value
    // Type `s` holds an index into the shared strings. Other types keep their value as text, so a
    // boolean shows as 1 or 0.
    const text = type === 's' ? shared[Number(value)] : ownText
    const isNumber = ['', 'n'].includes(type) && value !== ''
    // Files may omit empty cells, so the reference decides the place. A cell without one goes
    // after the last.
    cells[reference ? columnIndex(reference) : cells.length] = isNumber ? Number(value) : text || null
  }
  // Cells at A1 and C1 leave a hole at B1. `Array.from` visits holes, which `map` would skip, and
  // so turns them into `null`.
  return Array.from(cells, (cell) => cell ?? null)
}

const BYTE_ORDER_MARKS = { efbbbf: 'utf-8', fffe: 'utf-16le', feff: 'utf-16be' }

/** Chinese spreadsheet programs save CSV files in GBK unless told otherwise. */
export function decodeText(bytes: Uint8Array): string {
  const start = Buffer.from(bytes.subarray(0, 3)).toString('hex')
  const marked = Object.entries(BYTE_ORDER_MARKS).find(([mark]) => start.startsWith(mark))
  // The decoder also drops the mark, so it does not end up in the first cell.
  if (marked) return new TextDecoder(marked[1]).decode(bytes)
  try {
    // `fatal` makes invalid UTF-8 throw, which leads to the Chinese encoding below. Without it,
    // the bad bytes would silently become replacement characters.
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('gb18030').decode(bytes)
  }
}

/** CSV or TSV with quoted fields. */
export function readDelimited(text: string, delimiter: string): Cell[][] {
  // Matches one field with whatever ends it. `\r\n` stands before `\r`, so a Windows line end
  // counts once. The delimiter goes into the pattern as it is, so it must be a single character
  // without a special meaning there.
  const field = new RegExp(`(?:"((?:[^"]|"")*)"|([^${delimiter}\\r\\n]*))(${delimiter}|\\r\\n|\\r|\\n|$)`, 'g')
  const rows: Cell[][] = []
  let row: Cell[] = []
  for (const [whole, quoted, plain, end] of text.matchAll(field)) {
    // An empty match at the start of a row means the end of the text, so a final line break adds
    // no extra row. After a trailing delimiter the row is not empty, and the last field still
    // counts.
    if (whole === '' && row.length === 0) break
    // A quoted empty field stays an empty string, while a plain one becomes `null`. Numbers remain
    // text.
    row.push(quoted?.replaceAll('""', '"') ?? (plain || null))
    if (end === delimiter) continue
    rows.push(row)
    row = []
  }
  return rows
}
