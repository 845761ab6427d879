import { CHART_LOADING, type ChartPictures } from './capture-checks'
import type { Size, Slice } from './pdf-layout'

/** The styles that show in a still picture. Reading all of them takes five times as long. */
const STYLES = `
  display position inset float clear z-index box-sizing min-width max-width min-height max-height margin padding
  border-width border-style border-color border-radius border-collapse border-spacing table-layout caption-side
  flex flex-flow order gap columns align-content align-items align-self justify-content justify-items justify-self
  grid-template-columns grid-template-rows grid-template-areas grid-auto-flow grid-auto-columns grid-auto-rows grid-area
  overflow visibility opacity background box-shadow outline outline-offset filter mask clip-path mix-blend-mode
  transform translate rotate scale object-fit object-position appearance forced-color-adjust
  color font-family font-size font-style font-weight font-stretch font-kerning font-optical-sizing font-synthesis-weight
  font-feature-settings font-variation-settings font-variant-caps font-variant-east-asian font-variant-ligatures
  font-variant-numeric line-height letter-spacing word-spacing text-align text-align-last text-autospace text-decoration
  text-indent text-overflow text-rendering text-shadow text-spacing-trim text-transform text-wrap-style
  white-space word-break overflow-wrap hyphens line-break tab-size vertical-align direction writing-mode
  list-style fill stroke stroke-width stroke-linecap stroke-linejoin
  -webkit-box-orient -webkit-font-smoothing -webkit-line-clamp -webkit-locale -webkit-text-fill-color`
  .trim()
  .split(/\s+/)
/** These differ from element to element. The others are the same for many, which share a class. */
const OWN_STYLES = ['width', 'height', 'transform-origin']
/** Content this close to a slice may still move what is in it, as in a row that is aligned by its text. */
const SLICE_MARGIN = 60
/** Code may hold form feeds, and a text that was cut half a character. */
const NOT_IN_XML = /[\0-\x08\v\f\x0e-\x1f\ufffe\uffff\p{Surrogate}]/gu

interface Copy {
  node: Node
  /** What the node's classes stand for. */
  rules: string[]
  children: Copy[]
  /** The place of a box with a size of its own, which keeps it without its content. */
  place?: { top: number; bottom: number }
  /** The row of a table, without what stands out of it. */
  row?: { top: number; bottom: number }
}

function styleText(styles: CSSStyleDeclaration, names: string[]): string {
  const valueOf = (name: string) => {
    const value = styles.getPropertyValue(name)
    // Slightly smaller, so that no rounding wraps a line that just fits. At a much smaller size, lines that wrap would fit.
    if (name === 'font-size') return `${parseFloat(value) - 0.02}px`
    // A length has six digits here, and whatever they lack is cut off when it is laid out again.
    if (/^(?:width|height)$/.test(name) && value.endsWith('px')) return `${parseFloat(value) * 1.000006}px`
    return value
  }
  return names.map((name) => `${name}:${valueOf(name)}`).join(';')
}

/**
 * Copies a laid-out element with its styles, which a picture would otherwise lack. `pause` lets other work go first.
 * The result gives any slice of it as the URL of an SVG image, which holds little but what the slice shows.
 */
export async function copyElement(
  root: HTMLElement,
  { width, height }: Size,
  charts: ChartPictures,
  pause: () => Promise<void>,
) {
  // Nothing is loaded or run in a document that is not shown.
  const page = document.implementation.createHTMLDocument()
  // Laid out in the screen's own pixels. Otherwise a border of 0.67 px, as on a screen at 150 %, would become 1 px, and
  // rows would grow and be cut where two slices meet.
  const zoom = devicePixelRatio
  const rootTop = root.getBoundingClientRect().top
  const classes = new Map<string, string>()

  function classFor(text: string): string {
    const name = classes.get(text) ?? `copied-${classes.size}`
    classes.set(text, name)
    return name
  }

  function copyStyles(element: Element, styles: CSSStyleDeclaration, node: Element): string[] {
    const text = styleText(styles, STYLES)
    const names = [classFor(text)]
    const rules = [`.${names[0]}{${text}}`]
    for (const pseudo of ['::before', '::after']) {
      const pseudoStyles = getComputedStyle(element, pseudo)
      if (pseudoStyles.content === 'none') continue
      const pseudoText = styleText(pseudoStyles, ['content', ...STYLES, ...OWN_STYLES])
      const name = classFor(pseudo + pseudoText)
      names.push(name)
      rules.push(`.${name}${pseudo}{${pseudoText}}`)
    }
    node.setAttribute('class', names.join(' '))
    node.setAttribute('style', styleText(styles, OWN_STYLES))
    return rules
  }

  async function copy(element: Element): Promise<Copy[]> {
    await pause()
    const styles = getComputedStyle(element)
    if (styles.display === 'none') return []
    const isIcon = element instanceof SVGElement
    const isChart = element instanceof HTMLCanvasElement
    const node = isChart ? page.createElement('img') : page.importNode(element, isIcon)
    if (isChart) {
      const picture = charts.get(element)
      // The chart was made anew, as when its window moves to another screen.
      if (!picture) throw new Error(CHART_LOADING)
      node.setAttribute('src', picture)
    }
    const rules = copyStyles(element, styles, node)

    const children: Copy[] = []
    for (const child of isIcon ? [] : [...element.childNodes]) {
      if (child instanceof Text) children.push({ node: page.importNode(child), rules: [], children: [] })
      if (child instanceof Element) children.push(...(await copy(child)))
    }
    if (/inline|contents/.test(styles.display) || element.closest('thead')) return [{ node, rules, children }]
    const box = element.getBoundingClientRect()
    const own = { top: box.top - rootTop, bottom: box.bottom - rootTop }
    const places = [own, ...children.flatMap(({ place }) => place ?? [])]
    const top = Math.min(...places.map((place) => place.top))
    const bottom = Math.max(...places.map((place) => place.bottom))
    return [{ node, rules, children, place: { top, bottom }, row: styles.display === 'table-row' ? own : undefined }]
  }

  const [copied] = await copy(root)

  return (slice: Slice): string => {
    const rules = new Set<string>()
    const end = slice.top + slice.height
    const isShown = ({ place }: Copy) =>
      !place || (place.bottom > slice.top - SLICE_MARGIN && place.top < end + SLICE_MARGIN)

    function cut(copied: Copy): Node {
      const part = copied.node.cloneNode(copied.node instanceof SVGElement)
      copied.rules.forEach((rule) => rules.add(rule))
      if (!isShown(copied) && !copied.row) return part
      // As high as its rows: its own height is rounded, and would stretch them.
      if (part instanceof HTMLTableElement || part instanceof HTMLTableSectionElement) part.style.height = 'auto'
      const { children } = copied
      // A row next to one that shows stays, as half of the line between them is its own.
      const isHiddenRow = (at: number) =>
        children[at]?.row && !children.slice(Math.max(at - 1, 0), at + 2).some(isShown)
      for (let at = 0; at < children.length; at++) {
        const first = children[at]
        if (isHiddenRow(at)) {
          // With its neighbours it becomes one row: thousands of them in each part would take minutes.
          while (isHiddenRow(at + 1)) at++
          const height = children[at].row!.bottom - first.row!.top
          // All its digits count, of which `style.height` would keep six.
          part.appendChild(page.createElement('tr')).setAttribute('style', `height:${height}px`)
        } else part.appendChild(cut(first))
      }
      return part
    }
    const content = cut(copied) as HTMLElement
    Object.assign(content.style, {
      position: 'relative',
      inset: '0 auto auto 0',
      width: `${width}px`,
      height: `${height}px`,
      maxHeight: 'none',
      overflow: 'visible',
      transform: `translateY(${-slice.top}px)`,
      transformOrigin: 'top left',
      margin: '0',
      zoom,
    })
    const style = page.createElement('style')
    style.textContent = [...rules].join('')
    const markup = [style, content].map((node) => new XMLSerializer().serializeToString(node)).join('')
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${slice.height}" viewBox="0 0 ${width * zoom} ${slice.height * zoom}"><foreignObject width="100%" height="100%">${markup}</foreignObject></svg>`
    return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg.replace(NOT_IN_XML, ''))}`
  }
}
