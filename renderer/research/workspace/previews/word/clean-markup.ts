const words = (text: string) => new Set(text.split(' '))

/** What the renderer draws documents with, by namespace. Nothing here runs code, navigates or submits. */
const ALLOWED_ELEMENTS: Record<string, Set<string>> = {
  'http://www.w3.org/1999/xhtml': words(
    'a article br col colgroup del div footer header img ins li ol p section span style sub sup table tbody td th thead tr ul wbr',
  ),
  'http://www.w3.org/2000/svg': words('ellipse foreignObject g image line rect svg'),
  'http://www.w3.org/1998/Math/MathML': words(
    'math mfrac mi mn mo mover mroot mrow ms msqrt msub msubsup msup mtable mtd mtext mtr munder munderover',
  ),
}
const PLAIN_ATTRIBUTES = words('alt class colspan cx cy height lang rowspan rx ry stroke-width width x1 x2 y1 y2')
const PAINT_ATTRIBUTES = words('fill stroke')
const IMAGE_SOURCES = words('img.src image.href')

const ALLOWED_FUNCTIONS = words(
  'calc counter counters format hsl hsla inset matrix max min rect rgb rgba rotate scale scalex scaley translate var',
)
/** A part without a declared content type comes as "application/octet-stream". */
const IMAGE_TYPE = String.raw`image/[\w.+-]+|application/octet-stream`
const FONT_TYPE = String.raw`font/[\w.+-]+|application/[\w.-]*font[\w.-]*`
const EMBEDDED_IMAGE = new RegExp(`^data:(?:${IMAGE_TYPE});base64,`, 'i')
const EMBEDDED_URL_OR_STRING = new RegExp(
  String.raw`url\((["']?)data:(?:${IMAGE_TYPE}|${FONT_TYPE});base64,[\w+/=]*\1\)` +
    String.raw`|"[^"\\]*(?:\\.[^"\\]*)*"|'[^'\\]*(?:\\.[^'\\]*)*'`,
  'gi',
)

/** True when the CSS can load nothing but embedded data. Escapes and comments could disguise a function. */
function isInertCss(css: string): boolean {
  const code = css.replace(EMBEDDED_URL_OR_STRING, ' ')
  const functions = [...code.matchAll(/(?<![\w-])([\w-]+)\(/g)]
  return !/\\|\/\*/.test(code) && functions.every(([, name]) => ALLOWED_FUNCTIONS.has(name.toLowerCase()))
}

function cleanDeclarations(style: CSSStyleDeclaration): string {
  for (const property of [...style]) if (!isInertCss(style.getPropertyValue(property))) style.removeProperty(property)
  // A shorthand that holds a variable shows its value only in the whole text.
  return isInertCss(style.cssText) ? style.cssText : ''
}

function cleanStyleSheet(css: string): string {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(css)
  const rules = [...sheet.cssRules].map((rule) => {
    if (rule instanceof CSSStyleRule) return `${rule.selectorText} { ${cleanDeclarations(rule.style)} }`
    return rule instanceof CSSFontFaceRule ? `@font-face { ${cleanDeclarations(rule.style)} }` : ''
  })
  return rules.join('\n')
}

function isAllowedAttribute(element: Element, { name, value }: Attr): boolean {
  if (IMAGE_SOURCES.has(`${element.localName}.${name}`)) return EMBEDDED_IMAGE.test(value)
  return PAINT_ATTRIBUTES.has(name) ? isInertCss(value) : PLAIN_ATTRIBUTES.has(name)
}

/**
 * Reduces a rendered document to allow-listed elements, attributes and CSS. Call it before the container is attached.
 * It works on the nodes: a round trip through markup would tear apart the renderer's pictures and text boxes.
 */
export function cleanWordMarkup(container: Element): void {
  for (const element of container.querySelectorAll<HTMLElement | SVGElement | MathMLElement>('*')) {
    if (!ALLOWED_ELEMENTS[element.namespaceURI ?? '']?.has(element.localName)) {
      element.remove()
      continue
    }
    const style = element.hasAttribute('style') ? cleanDeclarations(element.style) : ''
    for (const attribute of [...element.attributes]) {
      if (!isAllowedAttribute(element, attribute)) element.removeAttributeNode(attribute)
    }
    if (style) element.setAttribute('style', style)
    if (element.localName === 'style') element.textContent = cleanStyleSheet(element.textContent)
  }
}
