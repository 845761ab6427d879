/*
 * Checks over HTTP that the contract refuses malformed requests with a useful reason, notes them
 * as breaches, and treats a request id as standing for one request.
 */
import { expect, test } from 'vitest'
import { message, requestId, researchClient } from '../testing/client'

const { call, send } = researchClient()
/**
 * The list lies outside the client's base path, hence the steps upwards.
 */
const breaches = async () => (await send('GET', '../../../simulator/research/breaches')).json() as Promise<string[]>

// Each row has its own fault, and the last column is a piece of the reason that must name it.
test.each([
  ['POST', 'sessions/start', { ...message(), text: ' ' }, 'body/text'],
  ['POST', 'sessions/start', { ...message(), text: '你好', request_id: undefined }, 'request_id'],
  ['POST', 'sessions/start', { ...message(), text: '你好', model_id: 'kimi-long', thinking_level: 'low' }, 'thinking'],
  ['POST', 'sessions/start', { ...message(), text: '你好', extra: 1 }, 'extra'],
  [
    'POST',
    'sessions/start',
    { ...message(), text: '你好', workspace_references: [{ kind: 'file', path: 'gone.md' }] },
    'gone.md',
  ],
  ['POST', 'schedules/preview', { title: '晨报' }, 'prompt'],
  ['GET', 'market/klines?market=hk&symbol=0112.HK&period=1d&limit=160', undefined, 'market'],
  ['GET', 'sessions', undefined, 'limit'],
])('%s %s is refused with the reason and noted', async (method, path, body, reason) => {
  const { http, detail } = await call(method, path, body)
  expect({ http, detail }).toEqual({ http: 422, detail: expect.stringContaining(reason) })
  // The list grows across the rows, so only its last entry belongs to the request just sent.
  expect((await breaches()).at(-1)).toContain(detail)
})

test('a request id stands for one request, but a refused one leaves it free', async () => {
  const start = { ...message(), request_id: requestId('once'), text: '你好' }
  // The same id is used throughout. This refusal must not use it up, or the next call would get a
  // conflict instead of a start.
  expect((await call('POST', 'sessions/start', { ...start, text: '' })).http).toBe(422)
  const first = await call('POST', 'sessions/start', start)
  // Equality with the first response shows that no second conversation was started.
  expect(await call('POST', 'sessions/start', start)).toEqual(first)
  expect((await call('POST', 'sessions/start', { ...start, text: '再见' })).http).toBe(409)
})
