/*
 * Asks one memo for the ids of equal and changed payloads, which it compares by their JSON text.
 */
import { expect, test } from 'vitest'
import { createRequestIdMemo } from './request-id'

test('an attempt keeps its id until its payload changes or its outcome is known', () => {
  const { idFor, forget } = createRequestIdMemo()
  const first = idFor({ order: 1, lots: 2 })
  expect(idFor({ order: 1, lots: 2 })).toBe(first)
  expect(idFor({ order: 1, lots: 3 })).not.toBe(first)
  // The first payload's id is still stored here, despite the other payload in between.
  forget()
  expect(idFor({ order: 1, lots: 2 })).not.toBe(first)
})
