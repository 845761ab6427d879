/*
 * Searches the rendered page for cut texts and returns one message for each different finding. The
 * two scripts are held as source text and evaluated in the browser, where layout and fonts can be
 * measured. `clippedTexts` first asks whether a suitable font is present, then calls the search
 * with the selector of exempt texts. The search walks the text nodes and tests each on both axes,
 * going outwards from its element through the boxes that can clip it and ending at the window.
 */
import type { Page } from 'playwright-core'

/**
 * `String.raw` keeps the backslashes of the patterns. Glyphs count as 0.8 of the font size: at
 * 20px in a 30px line, (30 - 16) / 2 = 7px is spared above and below. Without an ellipsis, 1px
 * beyond the edge passes and 2px is reported. A figure such as `-1,234.5%` must be whole even with
 * an ellipsis. Where an ellipsis is accepted, the box replaces the glyphs for the tests further
 * out, since nothing of the text shows beyond it. A scroller or a box folded to 1px ends the walk
 * without a finding.
 */
const FIND_CLIPPED = String.raw`(mayYield) => {
  const SLACK = 1.5
  const FIGURE = /^[-+¥$\s]*\d[\d,.\s]*[%万亿]?$/
  const LABELS = 'button, label, th, dt, h1, h2, h3, h4, [role=tab], [role=columnheader]'
  const AXES = [
    { overflow: 'overflowX', start: 'left', end: 'right', size: 'width' },
    { overflow: 'overflowY', start: 'top', end: 'bottom', size: 'height' },
  ]
  const nameOf = (element) => element.localName + [...element.classList].slice(0, 2).map((name) => '.' + name).join('')

  // A font's own line is taller than its glyphs, and may overhang a tight box without harm.
  function glyphBoxes(node) {
    const range = document.createRange()
    range.setStart(node, node.data.search(/\S/))
    range.setEnd(node, node.data.trimEnd().length)
    const fontSize = parseFloat(getComputedStyle(node.parentElement).fontSize)
    return [...range.getClientRects()].filter(({ width }) => width > 0).map(({ left, right, top, height }) => {
      const spare = Math.max(0, height - fontSize * 0.8) / 2
      return { left, right, top: top + spare, bottom: top + height - spare }
    })
  }

  // The boxes that can clip an element, innermost first: a positioned element escapes some of its ancestors.
  function* containersOf(element) {
    let position = 'static'
    for (let box = element; box !== document.body; box = box.parentElement) {
      const style = getComputedStyle(box)
      const holdsFixed = style.transform !== 'none' || /layout|paint|strict|content/.test(style.contain)
      if (!holdsFixed && (position === 'fixed' || (position === 'absolute' && style.position === 'static'))) continue
      position = style.position
      if (!['inline', 'contents'].includes(style.display)) yield { box, style, edges: box.getBoundingClientRect() }
    }
  }

  function contentOf(edges, style) {
    const inset = (side) =>
      parseFloat(style.getPropertyValue('padding-' + side)) + parseFloat(style.getPropertyValue('border-' + side + '-width'))
    return {
      left: edges.left + inset('left'),
      right: edges.right - inset('right'),
      top: edges.top + inset('top'),
      bottom: edges.bottom - inset('bottom'),
    }
  }

  function cutterOf(node, { overflow, start, end, size }) {
    const element = node.parentElement
    let glyphs = glyphBoxes(node)
    const exceeds = (edges, slack = SLACK) =>
      glyphs.some((glyph) => glyph[start] < edges[start] - slack || glyph[end] > edges[end] + slack)
    for (const { box, style, edges } of containersOf(element)) {
      if (style[overflow] === 'visible') continue
      const isFolded = edges.width <= 1 || edges.height <= 1
      if (isFolded || ['auto', 'scroll'].includes(style[overflow])) return undefined
      const hasEllipsis = size === 'width' ? style.textOverflow === 'ellipsis' : style.webkitLineClamp !== 'none'
      // An ellipsis keeps the padding free, and takes a whole letter for a fraction of a pixel.
      if (!(hasEllipsis ? exceeds(contentOf(edges, style), 0.1) : exceeds(edges))) continue
      const mustBeWhole = FIGURE.test(box.textContent.trim()) || (element.closest(LABELS) && !element.closest('[title]'))
      if (!hasEllipsis || mustBeWhole) return nameOf(box)
      glyphs = [edges]
    }
    const root = document.scrollingElement
    const pageScrolls = [root, document.body].every((box) => !['hidden', 'clip'].includes(getComputedStyle(box)[overflow]))
    if (pageScrolls && size === 'height' && root.scrollHeight > innerHeight) return undefined
    return exceeds({ left: 0, top: 0, right: innerWidth, bottom: innerHeight }) ? 'the window' : undefined
  }

  const found = new Set()
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const node = texts.currentNode
    const element = node.parentElement
    if (!node.data.trim() || element.closest('[inert], textarea, ' + mayYield)) continue
    if (!element.checkVisibility({ opacityProperty: true, visibilityProperty: true, contentVisibilityAuto: true })) continue
    const cutter = AXES.map((axis) => cutterOf(node, axis)).find(Boolean)
    if (cutter) found.add('"' + node.data.trim().slice(0, 40) + '" in ' + nameOf(element) + ' is cut by ' + cutter)
  }
  return [...found]
}`

/**
 * If none of the named fonts is installed, the first list falls back to monospace, both widths are
 * equal and the result is false. The sample mixes wide and narrow letters, so that a proportional
 * font measures differently from a monospaced one.
 */
const HAS_INTERFACE_FONT = `(() => {
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  const widthIn = (families) => Object.assign(context, { font: '40px ' + families }).measureText('Wil1').width
  return widthIn('"PingFang SC", "Microsoft YaHei UI", "Noto Sans CJK SC", monospace') !== widthIn('monospace')
})()`

/**
 * Texts that a box or the window cuts off. What a scroller hides is not cut. An ellipsis is deliberate, except on a
 * figure, or on a label, button or heading that has no `title`. `mayYield` selects further texts that may be cut.
 * Finds nothing on a machine without one of the interface's fonts: no layout is made for a substitute's widths.
 */
export async function clippedTexts(page: Page, mayYield: string[] = []): Promise<string[]> {
  if (!(await page.evaluate(HAS_INTERFACE_FONT))) return []
  // With `['.a']` this gives `.long-name, .a`. The script appends it after a comma, so it must not
  // be empty: a selector that ends in a comma makes `closest` throw.
  const selector = ['.long-name', ...mayYield].join(', ')
  // `JSON.stringify` turns the selector into a string literal, so quotes inside it, as in
  // `[title="x"]`, do not break the script.
  return page.evaluate<string[]>(`(${FIND_CLIPPED})(${JSON.stringify(selector)})`)
}
