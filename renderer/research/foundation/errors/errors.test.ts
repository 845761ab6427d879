/*
 * Pins down which text a failed request may show, and in which language. The tables climb from the
 * text filter and the JSON search through code lookup and payload messages to the resolver for
 * thrown values, so a failure in an early table can explain later ones. Expected texts taken from
 * the catalogs in table rows are looked up while the file loads, before any test switches the
 * locale.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { setCurrentLocale, type ResearchLocale } from '../messages/locale'
import { apiMessage, runErrorText, sessionApiMessage } from '../messages/lookups'
import { ApiError, UnauthorizedError } from './api-error'
import { errorCodeOf, payloadErrorMessage, resolveErrorMessage, statusMessage } from './resolve'
import { parseJsonInText, sanitizeServerMessage } from './sanitize'
import { sessionErrorMessage } from './session-errors'
import { markForUser } from './user-text'

// The locale is shared module state, so a test that switches it would otherwise change the
// expected texts of the next.
afterEach(() => setCurrentLocale('zh-CN'))

// The less obvious rows: 601 characters are one more than the limit, `FORBIDDEN` and
// `session_busy` look like bare codes, two spaces are empty once trimmed, and 12 is not a string.
test.each([
  'Failed to fetch',
  'network error',
  'Research event stream returned 503',
  'The operation was aborted.',
  "TypeError: Cannot read properties of undefined (reading 'id')",
  'Oops\n    at render (app.js:3)',
  '请求失败 (502)',
  '读取时请求失败 [500]',
  'upstream: connection refused',
  '详情见 https://example.org/help',
  '登录参数 access_token=abc 已失效',
  '/home/yune/workspace/a.csv 不存在',
  '无法打开 C:\\data',
  '{"detail": "x"}',
  '结果：{"a": 1}',
  '<p>Bad</p>',
  '长'.repeat(601),
  'FORBIDDEN',
  'session_busy',
  'null',
  '  ',
  12,
])('%j is not safe to show', (text) => expect(sanitizeServerMessage(text)).toBeUndefined())

// `x` passes because a bare code needs at least three characters. `Factor Not Found` is looked up
// in lower case and replaced by its catalog text, while the last sentence has no entry and stays
// as it is.
test.each([
  [' 因子名称已存在 ', '因子名称已存在'],
  ['x', 'x'],
  ['Factor Not Found', '因子不存在或已被删除。'],
  ['The factor needs at least 30 days', 'The factor needs at least 30 days'],
])('%j is shown as %j', (text, shown) => expect(sanitizeServerMessage(text)).toBe(shown))

test('JSON of any type is found within a string', () => {
  // The wrapper tells a found null from finding nothing.
  expect(parseJsonInText('null')).toEqual({ value: null })
  // The search starts at `{x}`, fails to parse from there to the last brace, and succeeds from the
  // next opening brace.
  expect(parseJsonInText('错误 {x} {"a":[1]} 完')).toEqual({ value: { a: [1] } })
  expect(parseJsonInText('第 {x} 步')).toBeUndefined()
})

// Codes are trimmed, and a numeric `error_code` is passed over in favour of `code`. A payload that
// is itself a string has no code, even if it reads like one.
test.each([
  [{ detail: { error_code: ' FACTOR_NOT_FOUND ' } }, 'FACTOR_NOT_FOUND'],
  [{ error_code: 500, code: 'x' }, 'x'],
  ['FACTOR_NOT_FOUND', undefined],
])('the code of %j', (payload, code) => expect(errorCodeOf(payload)).toBe(code))

const fallback = '因子请求失败，请稍后重试。'
const texts = { fallback, timeoutMessage: '因子请求超时，请稍后重试。' }
const noDetail = { ...texts, allowBusinessDetail: false }

// The two rows without details differ only in locale: with the service's text disallowed, zh-CN
// shows the caller's fallback and en the text for status 422. The error page has status 500, so
// its body is not searched for a sentence at all.
test.each<[string, unknown, number, object, ResearchLocale, string]>([
  ['a code before any status', { error_code: 'PROJECT_MAINTENANCE' }, 409, texts, 'zh-CN', apiMessage('maintenance')],
  ['field validation', { detail: [{ loc: ['body', 'x'] }] }, 422, texts, 'zh-CN', apiMessage('validation')],
  ['validation without details', { detail: [{ loc: ['x'] }] }, 422, noDetail, 'zh-CN', fallback],
  [
    'validation without details in en',
    { detail: [{ loc: ['x'] }] },
    422,
    noDetail,
    'en',
    'Some submitted information is missing or invalid. Check it and try again.',
  ],
  ["the service's own sentence", { detail: { message: '因子名称已存在' } }, 400, texts, 'zh-CN', '因子名称已存在'],
  [
    'no Chinese sentence in en',
    { message: '因子名称已存在' },
    409,
    texts,
    'en',
    'The content has changed. Refresh and try again.',
  ],
  ['an error page', '<html><body>Bad gateway</body></html>', 500, texts, 'zh-CN', fallback],
  ['a timeout', undefined, 504, texts, 'zh-CN', texts.timeoutMessage],
  ['a timeout in zh-TW', undefined, 504, texts, 'zh-TW', '要求逾時，請稍後重試。'],
  ['a refusal without a word', {}, 403, texts, 'zh-CN', '没有权限执行此操作。'],
])('%s', (_, payload, status, options, locale, text) => {
  setCurrentLocale(locale)
  expect(payloadErrorMessage(payload, status, options)).toBe(text)
})

test('the fallback is the last resort; other languages prefer the status message', () => {
  expect(statusMessage(404, fallback)).toBe(fallback)
  setCurrentLocale('zh-TW')
  expect(statusMessage(404, fallback)).toBe('要求的內容不存在或已被刪除。')
  // There is no text for status 500, so the fallback itself is translated.
  expect(statusMessage(500, '操作未完成，请稍后重试。')).toBe('操作未完成，請稍後重試。')
})

const busy = sessionApiMessage('session_busy')
const unknown = '本次请求未完成，暂时无法确认原因，请稍后重试。'
// A known sentence in `user_message` gives the same text as the code. The last row has the same
// words as a bare string, where they are not recognised.
test.each([
  [{ user_message: 'session is already running' }, busy],
  [{ detail: { code: 'session_busy' } }, busy],
  // A non-string code ends the code lookup; the message is still used.
  [{ error_code: 500, code: 'session_busy' }, unknown],
  [{ detail: 'message not found' }, sessionApiMessage('message_not_found')],
  [{ detail: [{}] }, sessionApiMessage('invalid_session_input')],
  [{ error_code: 'run_interrupted' }, runErrorText('run_interrupted')],
  [{ user_message: 'Something new happened' }, unknown],
  ['session is already running', unknown],
])('a failed session request with %j', (payload, text) => expect(sessionErrorMessage({ payload })).toBe(text))

// `/home/a/b` fails the text filter, so status 409 supplies the words. The upload row carries JSON
// inside its message, whose code decides although no status is given. `{ status: 403 }` has
// neither message nor payload and is read by its status.
test.each([
  [new UnauthorizedError(), '登录已失效，请重新登录。'],
  [new ApiError('x', 404, { error_code: 'FACTOR_NOT_FOUND' }), '因子不存在或已被删除。'],
  [new ApiError('因子名称已存在', 409, { message: '因子名称已存在' }), '因子名称已存在'],
  [new ApiError('/home/a/b', 409, {}), '内容已更新，请刷新后重试。'],
  [new Error('会话加载失败，请重试'), '会话加载失败，请重试'],
  [new Error('upload: {"error_code":"insufficient_balance"}'), '算力余额不足，请充值后重试。'],
  [new Error('The operation was aborted.'), fallback],
  [{ status: 403 }, '没有权限执行此操作。'],
  [{ payload: { code: 'market_busy' } }, apiMessage('market_busy')],
  ['', fallback],
  [null, fallback],
])('%o resolves to one message', (value, text) => expect(resolveErrorMessage(value, fallback)).toBe(text))

test('errors, including session errors, are resolved again after a language change', () => {
  // Its sentence has no English version, so after the switch the payload is resolved again and
  // status 404 supplies the text.
  const notFound = new ApiError('没有这个因子', 404, { message: '没有这个因子' })
  const refused = new ApiError(busy, 409, { error_code: 'session_busy' })
  setCurrentLocale('en')
  expect(resolveErrorMessage(notFound)).toBe('The requested item does not exist or has been deleted.')
  expect(resolveErrorMessage(refused)).toBe(sessionApiMessage('session_busy'))
  expect(resolveErrorMessage(null)).toBe('The request could not be completed. Please try again later.')
})

test("a programming error's own text is never shown", () => {
  // Replacing console.error keeps the expected report out of the test output and lets the test
  // check that the error was logged.
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const error = new TypeError("Cannot read properties of null (reading 'user')")
  expect(resolveErrorMessage(error, fallback)).toBe(fallback)
  expect(log).toHaveBeenCalledWith(error)
  log.mockRestore()
})

test('a message that was checked already is shown as it is', () => {
  const message = 'C:\\资料 中没有足够的空间'
  // The filter refuses the text for its `C:\` path. Marking the error skips the filter, so the
  // same text appears unchanged.
  expect(resolveErrorMessage(new Error(message), fallback)).toBe(fallback)
  expect(resolveErrorMessage(markForUser(new Error(message)), fallback)).toBe(message)
})
