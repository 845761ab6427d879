/*
 * Checks how HTML log messages become plain text: tables as aligned columns, other markup as line
 * breaks.
 */
import { expect, test } from 'vitest'
import { htmlToText } from './html-to-text'

/**
 * Padding counts a Chinese character as two columns, so 合约 gets two spaces to match IF2506.
 */
const ALIGNED = '\r\n合约    手数\r\n------  ----\r\nIF2506  2'

test.each([
  ['<table><tr><td>合约</td><td>手数</td></tr><tr><td> IF2506\n</td><td>2</td></tr></table>', ALIGNED],
  ['<table><thead><tr><th>合约</th><th>手数</th></tr></thead><tr><td>IF2506</td><td>2</td></tr></table>', ALIGNED],
  ['甲<table></table>', '甲'],
  ['<p>a <br/>b &lt; <b>c</b></p><p>d</p>', 'a\nb < c\nd'],
])('%s is exported as %j', (html, text) => {
  expect(htmlToText(html)).toBe(text)
})
