/*
 * Checks URL parsing, the URL builders, the base path helpers and the login path through tables of
 * inputs and expected results.
 */
import { expect, test } from 'vitest'
import { LOGIN_PATH, normalizeLoginPath } from './login-paths'
import {
  decodeSingleSegment,
  draftUrl,
  libraryUrl,
  normalizeBasePath,
  pageUrl,
  parseResearchUrl,
  pathAfterBase,
  sessionUrl,
  type ResearchUrlState,
} from './research-url'

/**
 * What a bare root path gives; the rows below name only the fields that differ from it.
 */
const chat: ResearchUrlState = { page: 'chat', sessionId: null, draftId: null, invalidSessionPath: false }

// Some rows show what does not fall back. `%ZZ` cannot be decoded, and the `strategy` query is
// then ignored. `chart` is no known factor view, so the field is absent. `/market/x` is not the
// market page but chat, because only libraries have deeper paths.
test.each<[string, Partial<ResearchUrlState>]>([
  ['/', {}],
  ['/chat/abc/?draft=d1', { sessionId: 'abc' }],
  ['/?draft=d1', { draftId: 'd1' }],
  ['/?session=s1', { sessionId: 's1' }],
  ['/chat', { invalidSessionPath: true }],
  ['/chat/a%2Fb?session=s1', { invalidSessionPath: true }],
  ['/chat/a/b', { invalidSessionPath: true }],
  ['/market?session=s1', { page: 'market', sessionId: 's1' }],
  ['/market/x', {}],
  ['/settings', { page: 'profile' }],
  ['/strategy', { page: 'strategies' }],
  ['/strategies/s%201', { page: 'strategies', libraryId: 's 1' }],
  ['/strategies/%ZZ?strategy=s1', { page: 'strategies' }],
  ['/factors?factor=f9&factor_view=chart', { page: 'factors', libraryId: 'f9' }],
  [
    '/factors/f1?factor_view=tuning&factor_version=b7',
    { page: 'factors', libraryId: 'f1', factorView: 'tuning', factorVersionId: 'b7' },
  ],
])('%s', (url, state) => expect(parseResearchUrl(url, '/')).toEqual({ ...chat, ...state }))

// The href passed in is the current page. `/chat?session=s1` has an invalid conversation path, so
// its session is not carried over to the market page.
test.each([
  [sessionUrl('/chat/old?draft=d&channel_id=c', 'a/b'), '/chat/a%2Fb'],
  [sessionUrl('/chat/old', null), '/'],
  [sessionUrl('/market?draft=d', null), '/market'],
  [sessionUrl('/market#top', 's1'), '/market?session=s1#top'],
  [pageUrl('/chat/s1?channel_id=c', 'factors'), '/factors?session=s1'],
  [pageUrl('/factors/f1?session=s1', 'factors'), '/factors/f1?session=s1'],
  [pageUrl('/market?session=s1', 'chat'), '/chat/s1'],
  [pageUrl('/chat?session=s1', 'market'), '/market'],
  [pageUrl('/?draft=d', 'market'), '/market?draft=d'],
  [libraryUrl('/chat/abc?channel_id=1', 'factors', 'f/1'), '/factors/f%2F1?session=abc'],
  [libraryUrl('/strategies?strategy=s1', 'strategies'), '/strategies'],
  [draftUrl('/chat/abc?channel_id=2', 'd1'), '/?draft=d1'],
  [draftUrl('/factors/f1?session=abc', 'd1'), '/factors/f1?draft=d1'],
  [pageUrl('https://site.example/yune/chat/s1', 'market', 'yune'), '/yune/market?session=s1'],
])('%s', (made, expected) => expect(made).toBe(expected))

test('paths below a base', () => {
  expect([undefined, ' ', 'yune', '//a//b'].map(normalizeBasePath)).toEqual(['/', '/', '/yune/', '/a/b/'])
  expect(['/yune', '/yune/chat', '/other'].map((path) => pathAfterBase(path, '/yune/'))).toEqual(['', 'chat', null])
  // The backslash and the control character appear only after decoding, which is why the decoded
  // text is tested too.
  expect(['%E4%BD%A0', '', '%5C', '%01'].map(decodeSingleSegment)).toEqual(['你', null, null, null])
})

const token = LOGIN_PATH.split('=')[1]
// An empty `redirectUrl` counts as missing. Setting it serialises the whole query again, which
// turns the space in `1 2` into a plus sign; a path that already has a value comes back untouched.
// URL parsing drops tabs and reads a backslash as a slash, so those two rows would otherwise name
// another host.
test.each([
  ['/login', `/login?redirectUrl=${token}`],
  ['/login?a=1 2&redirectUrl=#top', `/login?a=1+2&redirectUrl=${token}#top`],
  ['/login?redirectUrl=own', '/login?redirectUrl=own'],
  ['//evil.example/login', LOGIN_PATH],
  ['/\t/evil.example', LOGIN_PATH],
  ['/\\evil.example', LOGIN_PATH],
  ['https://evil.example/', LOGIN_PATH],
  [undefined, LOGIN_PATH],
])('login path %j', (path, safe) => expect(normalizeLoginPath(path)).toBe(safe))
