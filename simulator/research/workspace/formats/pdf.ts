/*
 * Assembles a PDF by hand: a catalog, a page tree and two objects per chapter, then the table of
 * their byte offsets. The offsets are string lengths, which holds because each character of the
 * body becomes one byte in latin1. `textAt` therefore writes text as hex, which also keeps Chinese
 * characters out of the raw body.
 */
import type { Chapter } from './documents'

const SONG = '/BaseFont /STSong-Light'

/** Neither font is embedded, so a viewer needs its character maps and its standard fonts to show the text. */
const FONTS = `/Font << /Latin << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>
/Chinese << /Type /Font /Subtype /Type0 ${SONG} /Encoding /UniGB-UCS2-H /DescendantFonts [<< /Type /Font
/Subtype /CIDFontType0 ${SONG} /CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 4 >> /FontDescriptor
<< /Type /FontDescriptor /FontName /STSong-Light /Flags 6 /FontBBox [-25 -254 1000 880] /ItalicAngle 0 /Ascent 880
/Descent -120 /CapHeight 880 /StemV 93 >> >>] >> >>`

/** No password matches these digests. */
const LOCK = `/Encrypt << /Filter /Standard /V 1 /R 2 /P -4 /O <${'ab'.repeat(32)}> /U <${'cd'.repeat(32)}> >>
/ID [<${'01'.repeat(16)}> <${'01'.repeat(16)}>]`

/** One A4 page per chapter. Lines are not wrapped. */
export function writePdf(chapters: Chapter[], { locked = false } = {}): Buffer {
  // Objects 1 and 2 are the catalog and the page tree. Each chapter then takes two numbers, so the
  // third has its page in 7 and its content in 8.
  const pageIds = chapters.map((_, index) => `${3 + index * 2} 0 R`)
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Kids [${pageIds.join(' ')}] /Count ${chapters.length} /MediaBox [0 0 595 842] /Resources << ${FONTS} >> >>`,
    ...chapters.flatMap(({ title, lines }, index) => {
      // PDF measures y from the bottom of the page, so rows go down from 712 in steps of 26. The
      // 26th lands at 62, the last one above the page number.
      const stream = [
        textAt(title, 20, 760),
        '0.7 G 64 744 m 531 744 l S',
        ...lines.map((line, row) => textAt(line, 12, 712 - row * 26)),
        textAt(`${index + 1} / ${chapters.length}`, 9, 48),
      ].join('\n')
      return [
        `<< /Type /Page /Parent 2 0 R /Contents ${4 + index * 2} 0 R >>`,
        `<< /Length ${stream.length} >>\nstream\n${stream}\nendstream`,
      ]
    }),
  ]
  // The second line marks the file as binary.
  let body = '%PDF-1.4\n%\xE2\xE3\xCF\xD3\n'
  // Entries must be exactly 20 bytes long, hence the space before each line break. The count
  // includes the free entry 0.
  let table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`
  objects.forEach((object, index) => {
    // The offset must be taken before the object is added to the body.
    table += `${String(body.length).padStart(10, '0')} 00000 n \n`
    body += `${index + 1} 0 obj\n${object}\nendobj\n`
  })
  const trailer = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R ${locked ? LOCK : ''} >>`
  // The table directly follows the body, so the body's length is the position that `startxref` has
  // to give.
  return Buffer.from(`${body}${table}${trailer}\nstartxref\n${body.length}\n%%EOF\n`, 'latin1')
}

function textAt(text: string, size: number, y: number): string {
  // Splits the text by font: `A股` becomes <41> in Latin and <80a1> in Chinese. The Chinese
  // encoding expects two bytes per character with the high one first, hence the swap.
  const runs = [...text.matchAll(/([ -~]+)|[^ -~]+/g)].map(([run, latin]) => {
    const bytes = latin ? Buffer.from(run, 'latin1') : Buffer.from(run, 'utf16le').swap16()
    return `/${latin ? 'Latin' : 'Chinese'} ${size} Tf <${bytes.toString('hex')}> Tj`
  })
  return `BT 64 ${y} Td ${runs.join(' ')} ET`
}
