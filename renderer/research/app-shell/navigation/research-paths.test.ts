/*
 * Tables of paths and expected results for the functions that read and normalize research routes.
 */
import { expect, test } from 'vitest'
import { normalizeChatPath, pageOf, readPromptLaunch, showsSameItem } from './research-paths'

// The text is trimmed and both prompt parameters go, while other parameters and the hash stay. The
// slash is found after decoding and trimming, so `%20%2Fnew` is refused, as are two prompts.
test.each([
  ['/chat?prompt=%20查基差%20&resume_prompt=1&x=2#end', { text: '查基差', path: '/chat?x=2#end' }],
  ['/chat/?prompt=a', { text: 'a', path: '/chat/' }],
  ['/chat/s1?prompt=a', null],
  ['/factors?prompt=a', null],
  ['/chat?prompt=%2Fcompact', null],
  ['/chat?prompt=%20%2Fnew', null],
  ['/chat?prompt=%20', null],
  ['/chat?prompt=a&prompt=b', null],
])('%s launches %o', (path, launch) => expect(readPromptLaunch(path)).toEqual(launch))

test.each([
  ['/', '/chat'],
  ['/?draft=d', '/chat?draft=d'],
  ['/#end', '/chat#end'],
  ['/factors?x=1', '/factors?x=1'],
])('%s becomes %s', (path, normal) => expect(normalizeChatPath(path)).toBe(normal))

test.each([
  ['/factors/f1', 'factors'],
  ['/settings', 'profile'],
  ['/chat/s1', 'chat'],
  ['/elsewhere', 'chat'],
])('%s is the page %s', (path, page) => expect(pageOf(path)).toBe(page))

test('another run of the same factor is the same item; another factor is not', () => {
  const at = (query: Record<string, string>) => ({ path: '/factors', params: {}, query })
  // Neither `run` nor `session` identifies the open item, so they may differ.
  expect(showsSameItem(at({ factor: 'f1', run: '2' }), at({ factor: 'f1', session: 's' }))).toBe(true)
  expect(showsSameItem(at({ factor: 'f2' }), at({ factor: 'f1' }))).toBe(false)
})
