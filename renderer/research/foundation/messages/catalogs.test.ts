/*
 * Checks the message catalogs against their lookup functions: entries must come back complete in
 * all three languages, unknown codes must end in undefined or the general fallback, and run errors
 * must tell a run that never started from one that was stopped. The tests share the module-wide
 * locale, which inEach changes and afterEach resets to zh-CN.
 */
import { afterEach, expect, test } from 'vitest'
import { sanitizeServerMessage } from '../errors/sanitize'
import { API_MESSAGES } from './api-messages'
import { setCurrentLocale, type ResearchLocale, type TextTriple } from './locale'
import {
  apiMessage,
  compactionNoticeMessage,
  KNOWN_SESSION_TEXTS,
  localizeDefaultText,
  localizeKnownMessage,
  localizeSessionText,
  runErrorMessage,
  sessionApiMessage,
  workspaceErrorMessage,
} from './lookups'
import { RUN_ERROR_MESSAGES } from './run-messages'
import { SESSION_API_TEXTS } from './session-messages'

afterEach(() => setCurrentLocale('zh-CN'))

/**
 * Calls say once per locale in the order of a TextTriple, so the result can be compared with a
 * whole entry or indexed: [1] is zh-TW, [2] is en. The locale stays at 'en' afterwards.
 */
const inEach = (say: () => unknown) =>
  (['zh-CN', 'zh-TW', 'en'] as ResearchLocale[]).map((locale) => {
    setCurrentLocale(locale)
    return say()
  })

test('every catalog message can be shown, in the current language', () => {
  for (const texts of Object.values<TextTriple>(API_MESSAGES)) {
    for (const text of texts) {
      expect(sanitizeServerMessage(text)).toBe(text)
      expect(inEach(() => localizeKnownMessage(text))).toEqual(texts)
    }
  }
  for (const texts of Object.values<TextTriple>({ ...RUN_ERROR_MESSAGES, ...SESSION_API_TEXTS })) {
    expect(KNOWN_SESSION_TEXTS.has(texts[0])).toBe(true)
    expect(inEach(() => localizeSessionText(texts[0]))).toEqual(texts)
    // Three distinct texts rule out an entry where one language was copied into another.
    expect(new Set(texts).size).toBe(3)
  }
})

test('messages use the language active at lookup time', () => {
  expect(inEach(() => apiMessage('timeout'))).toEqual([
    '请求超时，请稍后重试。',
    '要求逾時，請稍後重試。',
    'The request timed out. Please try again later.',
  ])
  expect(inEach(() => localizeDefaultText('本次操作已跳过。'))[2]).toBe('This action was skipped.')
  expect(inEach(() => localizeDefaultText('别的文字'))[2]).toBe('别的文字')
  expect(inEach(() => sessionApiMessage('message_not_latest'))[1]).toBe(
    '僅支援編輯最後一則使用者訊息，請重新整理工作階段後重試。',
  )
})

// The table is built while tests are collected, before a test switches the locale, so apiMessage
// yields zh-CN here. 'constructor' checks that inherited object properties do not count as codes.
test.each([
  ['TARGET_EXISTS', apiMessage('workspace_path_exists')],
  ['request_timeout', apiMessage('timeout')],
  ['workspace_http_network', '工作区连接失败，请检查网络后重试'],
  ['PREVIEW_UNAVAILABLE', '文档预览组件暂不可用'],
  ['constructor', undefined],
  [404, undefined],
])('workspace code %s', (code, text) => expect(workspaceErrorMessage(code)).toBe(text))

const unknown = '本次请求未完成，暂时无法确认原因，请稍后重试。'
test.each([
  ['WORKSPACE_GRANT_REJECTED', '工作区执行许可已失效，本轮未启动。', '工作区执行许可已失效，本轮未启动。'],
  ['WORKSPACE_GRANT_REJECTED', 'grant rejected', '工作区执行许可已失效，本轮已停止。'],
  ['no_such_code', '服务器的文字', unknown],
  ['', undefined, unknown],
  [7, undefined, unknown],
  ['toString', undefined, unknown],
])('run error %s with server text %s', (code, reported, text) => expect(runErrorMessage(code, reported)).toBe(text))

test('a run that did not start reads the same live, where its message is looked up twice', () => {
  // In 'en' the inner call returns the English not-started text, which the outer call must
  // recognise too.
  const message = (text: string) => runErrorMessage('WORKSPACE_GRANT_REJECTED', text)
  const reported = '工作区执行许可已失效，本轮未启动。'
  expect(inEach(() => message(message(reported)))).toEqual(inEach(() => message(reported)))
})

test('only compaction codes have a compaction notice', () => {
  expect(compactionNoticeMessage('context_too_short')).toBe('当前上下文较短，无需压缩。')
  expect(compactionNoticeMessage('gateway_timeout')).toBeUndefined()
})
