/*
 * Writes Word and PowerPoint files by filling XML templates with the text of chapters, and reads
 * slides back into chapters. Each writer hands `packOfficeFile` a list of parts. The `rId` numbers
 * in the XML follow the order of the targets passed to `relationships`, so the two must change
 * together. `readSlides` relies on the title being the first paragraph, which is where
 * `writeSlides` puts it.
 */
import { elements, escapeXml, packOfficeFile, RELATIONS, relationships, textIn, unpackOfficeFile } from './xml'

export interface Chapter {
  title: string
  lines: string[]
}

interface WordExtras {
  /**
   * Needs at least one row, because the first row sets the number of grid columns.
   */
  table: string[][]
  picture: Buffer
  /** Adds a hyperlink to this URL, and an embedded formula. */
  link?: string
}

const OOXML = 'http://schemas.openxmlformats.org'
const DRAWING = `${OOXML}/drawingml/2006`
/** Word writes its usual bullets as private characters of two symbol fonts. */
const BULLETS = [
  ['\uf0b7', 'Symbol'],
  ['\uf0a7', 'Wingdings'],
  ['\uf0d8', 'Wingdings'],
  ['\uf0fc', 'Wingdings'],
]

/**
 * An A4 page with margins of one inch, in twentieths of a point. Both sections use it, so the page
 * does not change between them.
 */
const PAGE = `<w:pgSz w:w="11906" w:h="16838"/><w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440"/>`

/** One page per chapter. The table and the picture close the first, in a section of their own. */
export function writeWordDocument(chapters: Chapter[], { table, picture, link }: WordExtras): Buffer {
  // Only the text is escaped. The style goes in as XML, so it must not hold outside text.
  const run = (text: string, style = '') => `<w:r><w:rPr>${style}</w:rPr><w:t>${escapeXml(text)}</w:t></w:r>`
  const paragraph = (runs: string, style = '') => `<w:p><w:pPr>${style}<w:spacing w:after="160"/></w:pPr>${runs}</w:p>`
  // The list level picks the bullet, so successive items go through the four in turn: index 5 gets
  // level 1. All levels have the same indent, so the list does not look nested.
  const item = (text: string, index: number) =>
    paragraph(run(text), `<w:numPr><w:ilvl w:val="${index % BULLETS.length}"/><w:numId w:val="1"/></w:numPr>`)
  const borders = ['top', 'left', 'bottom', 'right', 'insideH', 'insideV'].map((side) => {
    return `<w:${side} w:val="single" w:sz="4" w:color="BBBBBB"/>`
  })
  const rows = table.map(
    (cells) => `<w:tr>${cells.map((cell) => `<w:tc>${paragraph(run(cell))}</w:tc>`).join('')}</w:tr>`,
  )
  // Word measures drawings in units of 1/360000 cm, so this is about 14.4 by 7.2 cm. The frame and
  // the picture inside it share the value and cannot drift apart.
  const size = 'cx="5200000" cy="2600000"'
  // Word stores a section's settings in its last paragraph. This empty paragraph therefore ends
  // the section with the first chapter's text, and the table begins the next one.
  const extras = `${paragraph('', `<w:sectPr><w:type w:val="continuous"/>${PAGE}</w:sectPr>`)}<w:tbl><w:tblPr><w:tblW w:w="5000" w:type="pct"/><w:tblBorders>${borders.join('')}</w:tblBorders></w:tblPr>
<w:tblGrid>${'<w:gridCol w:w="2200"/>'.repeat(table[0].length)}</w:tblGrid>${rows.join('')}</w:tbl>${paragraph('')}
${paragraph(`<w:r><w:drawing><wp:inline><wp:extent ${size}/><wp:docPr id="1" name="chart"/><a:graphic>
<a:graphicData uri="${DRAWING}/picture"><pic:pic><pic:nvPicPr><pic:cNvPr id="1" name="chart"/><pic:cNvPicPr/></pic:nvPicPr>
<pic:blipFill><a:blip r:embed="rId1"/></pic:blipFill><pic:spPr><a:xfrm><a:off x="0" y="0"/><a:ext ${size}/></a:xfrm>
<a:prstGeom prst="rect"/></pic:spPr></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r>`)}
${link ? paragraph(`<w:hyperlink r:id="rId2">${run(link)}</w:hyperlink><w:r><w:object/></w:r>`) : ''}`
  const pages = chapters.map(({ title, lines }, page) => {
    const heading = paragraph(run(title, '<w:b/><w:sz w:val="36"/>'))
    // Goes on with the bullet cycle across pages when the chapters have equally many lines. With 3
    // lines each, the second page starts at index 3, the fourth bullet.
    const items = lines.map((line, index) => item(line, page * lines.length + index))
    return heading + items.join('') + (page === 0 ? extras : '')
  })
  // Page breaks are joined in between the chapters, so none follows the last. The `sectPr` at the
  // end of the body describes the final section.
  const document = `<w:document xmlns:w="${OOXML}/wordprocessingml/2006/main" xmlns:r="${RELATIONS}"
 xmlns:wp="${DRAWING}/wordprocessingDrawing" xmlns:a="${DRAWING}/main" xmlns:pic="${DRAWING}/picture"><w:body>
${pages.join(paragraph('<w:r><w:br w:type="page"/></w:r>'))}<w:sectPr>${PAGE}</w:sectPr></w:body></w:document>`
  const levels = BULLETS.map(
    ([bullet, font], level) => `<w:lvl w:ilvl="${level}"><w:numFmt w:val="bullet"/><w:lvlText w:val="${bullet}"/>
<w:pPr><w:ind w:left="420" w:hanging="420"/></w:pPr><w:rPr><w:rFonts w:ascii="${font}" w:hAnsi="${font}"/></w:rPr></w:lvl>`,
  )
  // The items name list 1, which points to the abstract list 0 that holds the levels.
  const numbering = `<w:numbering xmlns:w="${OOXML}/wordprocessingml/2006/main"><w:abstractNum w:abstractNumId="0">
${levels.join('')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`
  // The order gives the ids: the document refers to the picture as `rId1` and to the link as
  // `rId2`. The numbering comes last because no id in the document refers to it, so it may be
  // second or third.
  const targets: [string, string][] = [['image', 'media/chart.png']]
  if (link) targets.push(['hyperlink', link])
  targets.push(['numbering', 'numbering.xml'])
  return packOfficeFile([
    { path: 'word/document.xml', type: 'wordprocessingml.document.main', data: document },
    { path: 'word/_rels/document.xml.rels', data: relationships(targets) },
    { path: 'word/media/chart.png', data: picture },
    { path: 'word/numbering.xml', type: 'wordprocessingml.numbering', data: numbering },
  ])
}

/** Text-only slides without a master: enough for the preview. */
export function writeSlides(chapters: Chapter[]): Buffer {
  const namespaces = `xmlns:p="${OOXML}/presentationml/2006/main" xmlns:a="${DRAWING}/main" xmlns:r="${RELATIONS}"`
  // The format requires slide ids of 256 or more. The `rId` matches the slide's place in the
  // relationships below.
  const ids = chapters.map((_, index) => `<p:sldId id="${256 + index}" r:id="rId${index + 1}"/>`)
  const fileOf = (index: number) => `slides/slide${index + 1}.xml`
  return packOfficeFile([
    {
      path: 'ppt/presentation.xml',
      type: 'presentationml.presentation.main',
      data: `<p:presentation ${namespaces}><p:sldIdLst>${ids.join('')}</p:sldIdLst></p:presentation>`,
    },
    { path: 'ppt/_rels/presentation.xml.rels', data: relationships(chapters.map((_, at) => ['slide', fileOf(at)])) },
    ...chapters.map(({ title, lines }, index) => {
      const text = [title, ...lines].map((line) => `<a:p><a:r><a:t>${escapeXml(line)}</a:t></a:r></a:p>`).join('')
      const shape = `<p:sp><p:spPr/><p:txBody><a:bodyPr/>${text}</p:txBody></p:sp>`
      const data = `<p:sld ${namespaces}><p:cSld><p:spTree>${shape}</p:spTree></p:cSld></p:sld>`
      return { path: `ppt/${fileOf(index)}`, type: 'presentationml.slide', data }
    }),
  ])
}

/** The first paragraph of a slide counts as its title. */
export function readSlides(bytes: Buffer): Chapter[] {
  const files = unpackOfficeFile(bytes)
  const slides: Chapter[] = []
  // Goes by the numbers in the file names, not by the order in the presentation, and stops at the
  // first number without a file.
  for (let xml; (xml = files[`ppt/slides/slide${slides.length + 1}.xml`]);) {
    // Empty paragraphs are dropped before the title is taken, so a blank first one does not become
    // the title. A slide without text still gives a chapter, with an empty title.
    const [title = '', ...lines] = elements(xml, 'a:p')
      .map(({ inner }) => textIn(inner, 'a:t'))
      .filter(Boolean)
    slides.push({ title, lines })
  }
  return slides
}
