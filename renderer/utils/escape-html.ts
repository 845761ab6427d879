/**
 * Escapes a value for HTML in one pass, so no escape is escaped again.
 */
const HTML_ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

export const escapeHtml = (value: unknown): string => String(value).replace(/[&<>"']/g, (mark) => HTML_ESCAPES[mark])
