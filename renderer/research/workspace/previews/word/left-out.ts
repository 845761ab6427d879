/** A part of the document's package, as the renderer keeps it on request. */
export interface WordPart {
  _xmlDocument?: XMLDocument
  rels?: { type: string; target: string }[] | null
}

/** What the renderer draws in no place, and what it draws in some. Tracked deletions are not part of the text. */
const CANDIDATES = ':is(object, altChunk, chart, relIds, textpath[string], pic, imagedata, txbxContent):not(del *)'
/** Formats of pictures that no browser draws. */
const FOREIGN_PICTURE = /\.(?:emf|wmf|tiff?)$/i

/** Of two versions the renderer takes the second, the one for older programs. */
function isReplaced(element: Element): boolean {
  const choice = element.closest('Choice')
  return !!choice?.parentElement?.querySelector(':scope > Fallback > *')
}

function isDrawn(element: Element): boolean {
  const parent = element.parentElement!
  if (element.localName === 'textpath') return false
  if (element.localName === 'pic') return parent.localName === 'graphicData'
  if (element.localName === 'txbxContent' && !element.textContent.trim()) return true
  const shape = element.localName === 'txbxContent' ? parent.parentElement : parent
  return shape?.localName === 'shape' && shape.parentElement?.localName === 'pict'
}

/** Whether the document has content that the renderer leaves out, such as a chart or the text of a shape. */
export const leavesOut = (parts: readonly WordPart[]): boolean =>
  parts.some(({ _xmlDocument: xml, rels }) => {
    const pictures = (rels ?? []).filter(({ type }) => type.endsWith('/image'))
    if (pictures.some(({ target }) => FOREIGN_PICTURE.test(target))) return true
    return [...(xml?.querySelectorAll(CANDIDATES) ?? [])].some((element) => !isReplaced(element) && !isDrawn(element))
  })
