import { expect, test } from 'vitest'
import { createRequestIdMemo } from './request-id'

test('an attempt keeps its id until its payload changes or its outcome is known', () => {
  const { idFor, forget } = createRequestIdMemo()
  const first = idFor({ order: 1, lots: 2 })
  expect(idFor({ order: 1, lots: 2 })).toBe(first)
  const changed = idFor({ order: 1, lots: 3 })
  expect(changed).not.toBe(first)
  forget({ order: 1, lots: 2 })
  expect(idFor({ order: 1, lots: 2 })).not.toBe(first)
  expect(idFor({ order: 1, lots: 3 })).toBe(changed)
  forget()
  expect(idFor({ order: 1, lots: 3 })).not.toBe(changed)
})

test.each([
  ['no response', () => Promise.reject(new Error('Network Error')), true],
  ['an HTTP error', () => Promise.reject(Object.assign(new Error('HTTP 409'), { response: { status: 409 } })), false],
  ['a response', () => Promise.resolve({ code: 1 }), false],
])('a retry keeps its id only without any response: %s', async (_case, outcome, isKept) => {
  const { send } = createRequestIdMemo()
  let firstId = ''
  const sendFirst = (id: string) => {
    firstId = id
    return outcome()
  }
  await send({ symbol: 'CU' }, sendFirst).catch(() => undefined)
  const echo = (id: string) => Promise.resolve(id)
  expect(await send({ symbol: 'RB' }, echo)).not.toBe(firstId)
  expect((await send({ symbol: 'CU' }, echo)) === firstId).toBe(isKept)
})
