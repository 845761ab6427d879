/*
 * Compares the sanitiser's whole output in a browser, so the expected strings follow the browser's
 * own parsing, such as the tbody it adds to a table.
 */
import { expect, test } from 'vitest'
import { cleanHtml, INERT_MARKUP } from './clean-html'

// A dropped form or button leaves its text behind, whereas script, style, iframe and svg take
// their content with them.
test.each([
  ['<p>停机<b>通知</b></p>', '<p>停机<b>通知</b></p>'],
  ['<script>alert(1)</script>a', 'a'],
  ['<img src="x" onerror="alert(1)">', '<img>'],
  ['<img src="data:image/png;base64,AA==" width="9">', '<img src="data:image/png;base64,AA==" width="9">'],
  ['<style>*{display:none}</style><p style="position:fixed">a</p>', '<p>a</p>'],
  ['<form action="https://x.test"><input><button>登录</button></form>', '登录'],
  ['<iframe src="https://x.test"></iframe><svg><a href="javascript:1">a</a></svg>', ''],
  [
    '<a href="javascript:alert(1)">a</a><a href="https://x.test/" target="_top">b</a>',
    '<a>a</a><a href="https://x.test/">b</a>',
  ],
  [
    '<table><tr><td colspan="2" bgcolor="red">1</td></tr></table>',
    '<table><tbody><tr><td colspan="2">1</td></tr></tbody></table>',
  ],
])('%s', (html, cleaned) => {
  expect(cleanHtml(html)).toBe(cleaned)
})

// The link's text survives, as only the tag is dropped.
test('inert markup keeps no link and loads nothing', () => {
  expect(cleanHtml('<a href="https://x.test">a</a><img src="https://x.test/1.png">', INERT_MARKUP)).toBe('a')
})
