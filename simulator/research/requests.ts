import type { FastifyRequest } from 'fastify'
import type { UserData } from './user-data'

export type DataOf = (request: FastifyRequest) => UserData

export const queryOf = (request: FastifyRequest) => request.query as Record<string, string | undefined>

export const idOf = (request: FastifyRequest) => (request.params as { id: string }).id

/** The items after the one that the cursor names. Cursors are ids, so new items at the front shift no page. */
export function pageAfter<Item extends { id: string }>(items: Item[], cursor: string | undefined, limit = '10') {
  const start = items.findIndex(({ id }) => id === cursor) + 1
  const page = items.slice(start, start + Number(limit))
  return { page, next_cursor: start + page.length < items.length ? (page.at(-1)?.id ?? null) : null }
}
