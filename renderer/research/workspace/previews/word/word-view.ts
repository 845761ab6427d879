import { renderAsync } from 'docx-preview'
import { cleanWordMarkup } from './clean-markup'
import { leavesOut, type WordPart } from './left-out'

const PAGE_GAP = 12
/** Word's usual bullets are private characters of two symbol fonts, which only its own systems have. */
const BULLETS: Record<string, string> = { '\uf0b7': '•', '\uf0a7': '▪', '\uf0d8': '➢', '\uf0fc': '✓' }

/** The document's own rules follow this style, hence the ":host" that outranks them. Pages are paper in both themes. */
const PAGE_STYLE = `
  :host { display: block; height: 100%; overflow: auto; background: var(--muted); }
  :host .yune-docx-wrapper {
    box-sizing: border-box; width: max-content; min-width: 100%; padding: ${PAGE_GAP}px; gap: ${PAGE_GAP}px;
    align-items: center; background: none; font-variant-numeric: normal; line-height: normal;
  }
  :host .yune-docx-wrapper > section.yune-docx {
    margin: 0; background: white; box-shadow: 0 1px 4px rgb(0 0 0 / 0.2);
  }
  /* Sections that share a page follow one another. Only below the last one is room, down to the page's foot. */
  :host section.yune-docx > article:not(:last-of-type) { margin-bottom: 0; }
  :host img { max-width: 100%; }
  :host section.yune-docx div:has(> img) { max-width: 100%; }
  /* The box of a picture before or behind the text takes no room. It must not hide the text. */
  :host section.yune-docx { isolation: isolate; }
  :host section.yune-docx div[style*="width: 0px"] { z-index: -1; }
  :host section.yune-docx div[style*="width: 0px"] > img { position: absolute !important; max-width: none; }
`

/** The last one is missing in the renderer's types. It keeps the XML of each part. */
const OPTIONS = {
  className: 'yune-docx',
  ignoreLastRenderedPageBreak: false,
  renderAltChunks: false,
  useBase64URL: true,
  keepOrigin: true,
}

interface WordContent {
  element: HTMLElement
  isIncomplete: boolean
}

/** The cleaned document, not yet attached. */
export async function renderWordDocument(bytes: ArrayBuffer): Promise<WordContent> {
  const element = document.createElement('div')
  const { parts } = (await renderAsync(bytes, element, undefined, OPTIONS)) as { parts: WordPart[] }
  cleanWordMarkup(element)
  for (const style of element.querySelectorAll('style')) {
    style.textContent = style.textContent.replace(/[\uf0b7\uf0a7\uf0d8\uf0fc]/g, (bullet) => BULLETS[bullet])
  }
  return { element, isIncomplete: leavesOut(parts) }
}

/** Shows the content in an isolated root, and returns the function that fits it to the area. */
export function showWordDocument(area: HTMLElement, content: HTMLElement): (actualSize: boolean) => void {
  const root = area.shadowRoot ?? area.attachShadow({ mode: 'open' })
  root.replaceChildren(Object.assign(document.createElement('style'), { textContent: PAGE_STYLE }), content)
  let naturalWidth: number | undefined

  return (actualSize) => {
    const width = area.clientWidth
    // A closed panel cannot be measured; it is fitted when it shows.
    if (width === 0) return
    naturalWidth ??= widenPages(content) + 2 * PAGE_GAP
    const scale = actualSize ? 1 : Math.min(1, width / naturalWidth)
    content.style.zoom = String(scale)
    content.style.minWidth = `${Math.floor(width / scale)}px`
  }
}

/** Widens each page to its tables, since it hides what goes beyond its edge. Returns the width of the widest. */
function widenPages(content: HTMLElement): number {
  const pages = [...content.querySelectorAll<HTMLElement>('section.yune-docx')]
  const widths = pages.map((page) => {
    const { left, right } = page.getBoundingClientRect()
    const tables = [...page.querySelectorAll('table')].map((table) => table.getBoundingClientRect().right)
    const end = Math.max(right, ...tables)
    return end === right ? right - left : end - left + parseFloat(getComputedStyle(page).paddingRight)
  })
  for (const [index, page] of pages.entries()) page.style.width = `${widths[index]}px`
  return Math.max(0, ...widths)
}
