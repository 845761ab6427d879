/** A path whose variable parts each stay one segment, whatever they hold. */
export const path = (texts: TemplateStringsArray, ...ids: string[]): string =>
  String.raw({ raw: texts }, ...ids.map(encodeURIComponent))

type QueryValue = string | number | null | undefined

/** Empty and absent members are left out. */
export function query(members: Record<string, QueryValue>): string {
  const given = Object.entries(members).filter(([, value]) => value !== undefined && value !== null && value !== '')
  return given.length > 0 ? `?${new URLSearchParams(given.map(([key, value]) => [key, String(value)]))}` : ''
}

export const post = (body?: object) => ({ method: 'POST', body: body && JSON.stringify(body) })
export const put = (body: object) => ({ method: 'PUT', body: JSON.stringify(body) })
export const patch = (body: object) => ({ method: 'PATCH', body: JSON.stringify(body) })
export const DELETE = { method: 'DELETE' }
