import { AxiosError } from 'axios'
import { expect, test } from 'vitest'
import { assertEnvelopeOk, describeRequestError, joinCheckMessages, joinReasons, unwrapItems } from './envelope'

test.each([
  [[1], [1]],
  [{ records: [2], list: [3] }, [2]],
  [{ items: null, realAccounts: [4] }, [4]],
  [{ items: 'x' }, []],
  [undefined, []],
])('the list in %j', (data, items) => {
  expect(unwrapItems(data)).toEqual(items)
})

function refusal(answer: object) {
  try {
    assertEnvelopeOk({ code: 1, ...answer }, '删除失败')
  } catch (error) {
    return error
  }
  throw new Error('The answer passed')
}
const reason = (message: string) => [{ message }]

test.each<[string, unknown, string]>([
  ['an HTTP error with an answer', { message: 'HTTP 500', response: { data: { message: '柜台繁忙' } } }, '柜台繁忙'],
  ['a request without an answer', new AxiosError('Network Error'), '请重试：本地服务没有响应'],
  ['a failure of our own', new Error('账号连接失败'), '账号连接失败'],
  ['a refusal', refusal({ message: '账号不存在' }), '账号不存在'],
  ['a refusal without words', refusal({}), '删除失败'],
  ['nothing at all', undefined, '请重试'],
])('the sentence of %s', (_case, error, sentence) => {
  expect(describeRequestError(error, '请重试')).toBe(sentence)
})

test('reasons are told in the order of their lists, wherever the answer keeps them', () => {
  const lists = { checks: reason('C'), warnings: [{ message: '' }, { message: 'W' }], blockers: { items: reason('B') } }
  const order = ['blockers', 'warnings', 'checks']
  expect(joinReasons(refusal({ message: '不能删除', data: lists }), order, '')).toBe('B；W；C')
  expect(joinReasons({ response: { data: lists } }, order, '')).toBe('B；W；C')
  expect(joinReasons(refusal({ message: '不能删除', data: {} }), order, '')).toBe('不能删除')
  expect(joinCheckMessages(lists, '')).toBe('C')
})

test('code "0" is success, as the number is', () => {
  expect(assertEnvelopeOk({ code: '0', data: 5 }, '').data).toBe(5)
})
