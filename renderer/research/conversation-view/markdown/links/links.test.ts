/*
 * Checks the link rules by calling the functions directly, without rendering: which targets are
 * workspace files, how loose asset links become canonical, what label they get, which hosts and
 * image addresses are accepted, and how a site chip is described. The asset cases share one id,
 * whose last eight digits, 01234567, appear wherever a label has no real title to show.
 */
import { expect, test } from 'vitest'
import type { Translate } from '@/renderer/research/foundation/i18n'
import type { AssetKind } from '@/renderer/research/foundation/records/sessions'
import { assetLinkLabel, normalizeAssetLink } from './asset-link'
import { classifyLinkTarget } from './link-target'
import { isWebImage, publicHttpUrl } from './public-url'
import { describeSite, findWebsiteSource } from './site-chip'

const ID = '0123456789abcdef01234567'

// The second column is the file that holds the link. The third is the resulting path, or the kind
// of target when it is not a file.
test.each([
  ['./report.md', undefined, 'report.md'],
  ['/home/yune/workspace/a/b%20c.csv?x#y', undefined, 'a/b c.csv'],
  ['%2e%2e/x', undefined, 'blocked'],
  ['%zz', undefined, 'blocked'],
  ['/etc/passwd', undefined, 'blocked'],
  ['/home/yune/workspace/', undefined, 'blocked'],
  ['a%5cb', undefined, 'blocked'],
  ['ftp://a.com/x', undefined, 'blocked'],
  ['HTTPS://a.com', undefined, 'native'],
  ['#/chat', undefined, 'native'],
  ['./d.md', 'a/b/c.md', 'a/b/d.md'],
  ['../../d.md', 'a/b/c.md', 'd.md'],
  ['../../../d.md', 'a/b/c.md', 'blocked'],
  ['x//y', 'a/b/c.md', 'blocked'],
  ['/home/yune/workspace/z.md', 'a/b/c.md', 'z.md'],
])('the link %s in %s is %s', (href, sourcePath, expected) => {
  const target = classifyLinkTarget(href, sourcePath)
  expect(target.kind === 'file' ? target.path : target.kind).toBe(expected)
})

// The text can turn a hyphenated strategy link into a backtest, but 回测 does not rescue a factor
// link.
test.each([
  [`YUNE://Factor_Analysis/${ID.toUpperCase()}`, '', 'factor-analysis'],
  [`yune://factor-analysis-${ID}`, '', 'factor-analysis'],
  [`yune://strategy-${ID}`, 'Backtest results', 'strategy-backtest'],
  [`yune://strategy-${ID}`, '策略', null],
  [`yune://factor-${ID}`, '回测', null],
  [`yune://account/${ID}`, '', null],
])('%s with the text "%s" names the kind %s', (href, text, kind) => {
  expect(normalizeAssetLink(href, text)).toBe(kind && `yune://${kind}/${ID}`)
})

// As a known title 回测 is kept, although the same word as mere link text would count as generic.
test.each<[AssetKind, string, string | undefined, string]>([
  ['factor', '因子-动量', undefined, 'Factor-动量'],
  ['factor_analysis', '分析结果 · 已完成', undefined, 'Analysis-01234567'],
  ['strategy_tuning', '策略参数调优（12 组） · 进行中', undefined, 'Tuning-01234567'],
  ['strategy_backtest', ID, undefined, 'Backtest-01234567'],
  ['strategy_backtest', '双均线', '回测', 'Backtest-回测'],
  ['strategy', '双均线 · V3 · 加入止损', '双均线', 'Version-加入止损'],
])('a %s link "%s" with the title %s reads %s', (kind, text, title, label) => {
  const inEnglish: Translate = (_, __, en) => en!
  expect(assetLinkLabel({ kind, id: ID }, text, title, inEnglish)).toBe(label)
})

test('only named public hosts are public', () => {
  const hosts = ['a.com.', 'a.com:443', '10.0.0.1', '[::1]', 'nas', 'nas.local.', 'u@a.com', 'a.com:8443', 'a_b.com']
  // A trailing dot and the explicit default port pass. IP addresses, single-label and .local
  // names, a user name, another port and an underscore do not.
  expect(hosts.filter((host) => publicHttpUrl(`https://${host}/`))).toEqual(['a.com.', 'a.com:443'])
})

test('an image comes from the web or the text itself, never from a file', () => {
  // Against a web page's address the first three would name another host, since a backslash is
  // read as a slash there.
  const files = [
    '//evil.com/a.png',
    '/\\evil.com/a.png',
    '\\\\evil.com\\a.png',
    'file://evil.com/a.png',
    'a.png',
    '/a.png',
    '',
  ]
  const others = ['HTTPS://a.com/a.png', 'http:\\\\a.com/a.png', 'data:image/png;base64,AA==']
  expect([...files, `yune://factor/${ID}`, ...others].filter(isWebImage)).toEqual(others)
})

test('a site chip prefers the source of its page, and never loads an insecure icon', () => {
  const sources = [
    null,
    { url: 'https://a.com/other', site_name: 'Other' },
    { url: 'https://a.com/page', site_name: ' Page ', site_icon_url: 'http://a.com/icon.png' },
  ]
  // Both sources are on the same host; the later one has the exact page and must win, and the null
  // entry must be skipped.
  const source = findWebsiteSource(new URL('https://a.com/page'), sources)
  // The source's http icon is left out, which leaves the site's own favicon over https.
  expect(describeSite('https://a.com/page', 'text', source)).toMatchObject({
    name: 'Page',
    icons: ['https://a.com/favicon.ico'],
  })
  // Without a source the name is the host less its trailing dot, not the link text.
  expect(describeSite('https://b.com./', 'Read  More').name).toBe('b.com')
})
