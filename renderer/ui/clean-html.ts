import createPurifier, { type Config } from 'dompurify'

const FORBIDDEN_TAGS = ['style', 'form', 'input', 'button', 'select', 'option', 'textarea', 'dialog', 'audio', 'video']

const purifier = createPurifier(window)
purifier.addHook('afterSanitizeAttributes', (node) => {
  node.removeAttribute('target')
  if (node.tagName === 'A' && !/^https?:/i.test(node.getAttribute('href') ?? '')) node.removeAttribute('href')
})

/** Foreign markup made inert: no scripts, styles, frames, forms or event attributes; only web links stay. */
export function cleanHtml(html: string, options: Config = {}): string {
  return purifier.sanitize(html, {
    USE_PROFILES: { html: true },
    FORBID_TAGS: FORBIDDEN_TAGS,
    FORBID_ATTR: ['style'],
    ...options,
    RETURN_TRUSTED_TYPE: false,
  })
}
