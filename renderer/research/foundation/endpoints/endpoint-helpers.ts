/** URL parsers resolve "." and ".." even when percent-encoded, so their dots are encoded twice. */
const segment = (id: string) => encodeURIComponent(id).replace(/^\.\.?$/, (dots) => '%252E'.repeat(dots.length))

/** A template tag that percent-encodes each value as one path segment. */
export const path = (texts: TemplateStringsArray, ...ids: string[]): string =>
  String.raw({ raw: texts }, ...ids.map(segment))

type QueryValue = string | number | null | undefined

/** Omits empty and absent parameters. */
export function query(members: Record<string, QueryValue>): string {
  const given = Object.entries(members).filter(([, value]) => value !== undefined && value !== null && value !== '')
  return given.length > 0 ? `?${new URLSearchParams(given.map(([key, value]) => [key, String(value)]))}` : ''
}

export const post = (body?: object) => ({ method: 'POST', body: body && JSON.stringify(body) })
export const put = (body: object) => ({ method: 'PUT', body: JSON.stringify(body) })
export const patch = (body: object) => ({ method: 'PATCH', body: JSON.stringify(body) })
export const DELETE = { method: 'DELETE' }
