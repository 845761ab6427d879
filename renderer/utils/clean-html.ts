import createPurifier, { type Config } from 'dompurify'

/** Text, lists, tables and emphasis: no tag that is interactive or loads a resource. */
const INERT_TAGS =
  'b blockquote br caption code col colgroup dd del div dl dt em h1 h2 h3 h4 h5 h6 hr i ins li mark ol p pre s small span strong sub sup table tbody td tfoot th thead tr u ul'.split(
    ' ',
  )
const INERT_ATTRIBUTES = ['align', 'colspan', 'rowspan', 'start', 'title']

export const INERT_MARKUP: Config = { ALLOWED_TAGS: INERT_TAGS, ALLOWED_ATTR: INERT_ATTRIBUTES, ALLOW_DATA_ATTR: false }

const WITH_LINKS: Config = {
  ...INERT_MARKUP,
  ALLOWED_TAGS: [...INERT_TAGS, 'a', 'img'],
  ALLOWED_ATTR: [...INERT_ATTRIBUTES, 'alt', 'height', 'href', 'src', 'width'],
  ALLOWED_URI_REGEXP: /^https?:/i,
  ADD_URI_SAFE_ATTR: [...INERT_ATTRIBUTES, 'height', 'width'],
}

const purifier = createPurifier(window)

/** Sanitises untrusted HTML. By default it allows inert markup, web links and images. */
export function cleanHtml(html: string, options: Config = WITH_LINKS): string {
  return purifier.sanitize(html, { ...options, RETURN_TRUSTED_TYPE: false })
}
