/*
 * Checks that a script can set a fault through the control routes while requests that look like a
 * web page are refused. Every case builds its own service, so a fault set in one cannot leak into
 * the next.
 */
import { expect, test } from 'vitest'
import { createService } from './service'

test.each([
  ['a script', '/simulator/faults', {}, 200],
  ['a web page', '/simulator/faults', { origin: 'https://example.com' }, 403],
  ['a sandboxed frame', '/simulator/faults', { origin: 'null' }, 403],
  ['a web page, percent-encoded', '/%73imulator/faults', { origin: 'https://example.com' }, 403],
  ['a web page without an origin', '/simulator/faults', { 'sec-fetch-site': 'cross-site' }, 403],
  ['a rebound host name', '/simulator/faults', { host: 'example.com:8080' }, 403],
])('a fault set by %s', async (_caller, url, headers, status) => {
  const service = await createService()
  service.get('/api', async () => ({ code: 0 }))
  const control = await service.inject({ method: 'POST', url, headers, payload: [{ path: '/api', status: 500 }] })
  // Sent from another origin on purpose: the API stays open to pages even where the control route
  // is closed. It gives 500 only if the fault was accepted.
  const api = await service.inject({ url: '/api', headers: { origin: 'https://example.com' } })
  expect({ controlStatusCode: control.statusCode, apiStatusCode: api.statusCode }).toEqual({
    controlStatusCode: status,
    apiStatusCode: status === 200 ? 500 : 200,
  })
})
