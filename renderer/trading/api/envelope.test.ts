/*
 * Feeds malformed and failing responses to the envelope and field helpers and pins down the list
 * or message that comes out. `refusal` runs `assertEnvelopeOk` on a body with code 1 and returns
 * what it throws, so the message tests work on the same error that a caller would catch. The rows
 * `a` and `b` are shared by the list cases and told apart by their id.
 */
import { AxiosError } from 'axios'
import { expect, test, vi } from 'vitest'
import { assertEnvelopeOk, describeRequestError, joinCheckMessages, joinPrecheckMessages } from './envelope'
import { unwrapItems } from './fields'

const [a, b] = [{ id: 1 }, { id: 2 }]

// The names are tried in the order items, records, list, realAccounts, so `records` wins over
// `list`; an `items` that is null or text is passed over.
test.each([
  [[a, null, 'x', [b]], [a]],
  [{ records: [a], list: [b] }, [a]],
  [{ items: null, realAccounts: [b] }, [b]],
  [{ items: 'x' }, []],
  [undefined, []],
])('the list in %j', (data, items) => {
  expect(unwrapItems(data)).toEqual(items)
})

function refusal(body: object) {
  try {
    assertEnvelopeOk({ code: 1, ...body }, '删除失败')
  } catch (error) {
    return error
  }
  throw new Error('The response passed')
}
const reason = (message: string) => [{ message }]

test.each<[string, unknown, string]>([
  ['an HTTP error with a body', { message: 'HTTP 500', response: { data: { message: '柜台繁忙' } } }, '柜台繁忙'],
  ['a request without a response', new AxiosError('Network Error'), '请重试：本地服务没有响应'],
  ['a failure of our own', new Error('账号连接失败'), '账号连接失败'],
  ['a refusal', refusal({ message: '账号不存在' }), '账号不存在'],
  ['a refusal without a message', refusal({}), '删除失败'],
  ['a bug', new TypeError('o.map is not a function'), '请重试'],
  ['a refusal of the main process', new Error("Error invoking remote method 'x': Error: 账号无效"), '账号无效'],
  ['a bug in the main process', new Error("Error invoking remote method 'x': TypeError: x is null"), '请重试'],
  ['nothing at all', undefined, '请重试'],
])('the message of %s', (_case, error, message) => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  expect(describeRequestError(error, '请重试')).toBe(message)
})

test('refusal messages are joined in list order, wherever the response holds them', () => {
  // The keys stand in the reverse of the expected order B, W, C, which shows that the order comes
  // from the function's own names. The empty warning must leave no stray separator.
  const lists = { checks: reason('C'), warnings: [{ message: '' }, { message: 'W' }], blockers: { items: reason('B') } }
  expect(joinPrecheckMessages(refusal({ message: '不能删除', data: lists }), '')).toBe('B；W；C')
  expect(joinPrecheckMessages({ response: { data: lists } }, '')).toBe('B；W；C')
  expect(joinPrecheckMessages(refusal({ message: '不能删除', data: {} }), '')).toBe('不能删除')
  expect(joinCheckMessages(lists, '')).toBe('C')
})

// A plain `Number()` would read null, "" and false as 0, the success code.
test.each([null, '', '<html>', [], {}, { code: null }, { code: '' }, { code: false }])('%j is no success', (body) => {
  expect(() => assertEnvelopeOk(body as never, '加载失败')).toThrow('加载失败')
})

test('code "0" as text counts as success', () => {
  expect(assertEnvelopeOk({ code: '0', data: 5 }, '').data).toBe(5)
})
