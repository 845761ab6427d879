/*
 * Checks, with real browser layout, that pages grow to their tables and still fit the area, and
 * checks on small XML fragments which content counts as left out. The fragments carry no
 * namespaces, which is enough because the rules compare local names.
 */
import { expect, test } from 'vitest'
import { leavesOut } from './left-out'
import { showWordDocument } from './word-view'

test('a page is widened to a table that it would cut off', () => {
  const area = document.createElement('div')
  area.style.width = '500px'
  const content = document.createElement('div')
  const page = (width: number) =>
    `<section class="yune-docx"><table><td style="min-width: ${width}px"></table></section>`
  // The first page has room for 600 - 2 * 50 = 500px, so its 400px table changes nothing. The
  // second needs 50 + 1400 + 50 = 1500px.
  content.innerHTML = `<style>section { box-sizing: border-box; width: 600px; padding: 50px; overflow: hidden }
    table { border-spacing: 0 } td { padding: 0 }</style>${page(400)}${page(1400)}`
  document.body.replaceChildren(area)
  showWordDocument(area, content)(false)

  const pages = [...content.querySelectorAll<HTMLElement>('section')]
  expect(pages.map((element) => Math.round(parseFloat(getComputedStyle(element).width)))).toEqual([600, 1500])
  // The content is 1500 + 2 * 12 = 1524px wide and zoomed by 500 / 1524, so nothing is left to
  // scroll sideways.
  expect(area.shadowRoot!.host.scrollWidth).toBe(500)
})

const SHAPE = '<textbox><txbxContent>text</txbxContent></textbox>'
/**
 * The parent is a roundrect and not a shape, so its text counts as not drawn.
 */
const ROUND = `<pict><roundrect>${SHAPE}</roundrect></pict>`

test.each([
  ['a chart', '<drawing><graphicData><chart/></graphicData></drawing>', true],
  ['an embedded formula', '<object><shape><imagedata/></shape></object>', true],
  ['the text of a rounded shape', ROUND, true],
  ['a watermark', '<pict><shape><textpath string="DRAFT"/></shape></pict>', true],
  ['a deleted formula', '<del><object/></del>', false],
  ['an empty shape', ROUND.replace('text<', '<'), false],
  ['the text of a plain shape', `<pict><shape>${SHAPE}</shape></pict>`, false],
  ['a picture', '<drawing><graphicData><pic/></graphicData></drawing>', false],
  ['a chart with a picture for older programs', '<Choice><chart/></Choice><Fallback><drawing/></Fallback>', false],
])('%s is announced as missing, or not', (_, body, isLeftOut) => {
  const xml = new DOMParser().parseFromString(`<body>${body}</body>`, 'application/xml')
  expect(leavesOut([{ _xmlDocument: xml }])).toBe(isLeftOut)
})
