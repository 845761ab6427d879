/*
 * Checks how account answers are validated and which image URLs are let through, using plain
 * values and no requests.
 */
import { expect, test } from 'vitest'
import { readProfile, readWallet, safeImageUrl } from './account-site'

// An undefined id means that readProfile must throw; a null username is accepted, a missing one is
// not.
test.each([
  [{ id: 123, username: null }, '123'],
  [{ id: '123', username: '林越' }, '123'],
  [{ id: '0123', username: '' }, undefined],
  [{ id: 1.5, username: '' }, undefined],
  [{ id: -5, username: '' }, undefined],
  [{ id: 1 }, undefined],
  [null, undefined],
])('profile %j belongs to user %s', (value, id) => {
  if (id) expect(readProfile(value).id).toBe(id)
  else expect(() => readProfile(value)).toThrow('用户信息格式错误')
})

// A blank amount must throw instead of becoming 0, as Number('') would give; null counts as an
// empty wallet only for zwk.
test.each([
  [{ computingPower: '12.50' }, 'corvane', 12.5],
  [{ computingPower: '' }, 'corvane', undefined],
  [{ computingPower: 1, bonus: 'x' }, 'corvane', undefined],
  [null, 'zwk', 0],
  [null, 'corvane', undefined],
])('wallet %j of edition %s has balance %s', (value, edition, amount) => {
  if (amount === undefined) expect(() => readWallet(value, edition)).toThrow('余额格式错误')
  else expect(readWallet(value, edition)).toEqual({ computingPower: amount, bonus: 0 })
})

test.each([
  ['https://a.test/x.png', 'https://a.test/x.png'],
  ['/images/x.png', '/images/x.png'],
  ['javascript:alert(1)', null],
  ['file:///etc/passwd', null],
  [' ', null],
])('image URL %s resolves to %s', (text, expected) => {
  // safeImageUrl uses location.href as its base, which a test run without a browser page lacks.
  globalThis.location ??= { href: 'file:///app/index.html' } as Location
  expect(safeImageUrl(text)).toBe(expected)
})
