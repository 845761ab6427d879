/*
 * Renders the markdown component in a real browser and checks the resulting elements, handler
 * calls and copied text. Workspace previews are replaced by a spy, so image tests choose what the
 * client answers and can count requests. Images are kept by path beyond the life of one text,
 * which the tests about returning texts rely on; these use paths of their own so that no test
 * finds another's image.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-vue'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import type { WorkspacePreview } from '@/renderer/research/foundation/records/workspace'
import MarkdownContent from './MarkdownContent.vue'

/**
 * Labels without a title show its first eight characters, as in "回测-01234567".
 */
const ID = '0123456789abcdef01234567'
const PNG =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg=='

const servePreview = (data_url: string) =>
  vi.spyOn(workspaceApi, 'preview').mockResolvedValue({ type: 'image', data_url } as WorkspacePreview)

// The spies sit on shared objects, so one left in place would answer for the next test.
afterEach(() => vi.restoreAllMocks())

test('links become the controls that open their targets', async () => {
  const handlers = { onOpenFile: vi.fn(), onOpenAssetReference: vi.fn(), onOpenInlineReference: vi.fn() }
  // One link for each kind of target: a workspace file, an asset, an inline reference marked by
  // its title, and a path that leads out of the workspace.
  const content = `[报告](./a/report.md) [回测结果](yune://strategy-${ID}) [__init__.py](./__init__.py "yune-ref:file") [上级](../x.md)`
  const screen = await render(MarkdownContent, { props: { content, ...handlers } })
  for (const name of ['打开文件 a/report.md', '回测-01234567', '打开引用 __init__.py']) {
    await screen.getByRole('button', { name }).click()
  }
  // Exactly one call per handler also proves that no click reached a second handler.
  expect(Object.values(handlers).map(({ mock }) => mock.calls)).toEqual([
    [['a/report.md']],
    [[{ kind: 'strategy_backtest', id: ID }]],
    [[{ kind: 'file', path: '__init__.py', label: '__init__.py' }]],
  ])
  // The link to "../x.md" leaves no anchor either: when files can be opened, a blocked target is
  // rendered as a span.
  expect(screen.container.querySelector('a')).toBeNull()
})

test('bold beside Chinese text; automatic links only for web and mail addresses; code is highlighted', async () => {
  // With site chips switched on, automatic links must still come out as ordinary anchors.
  const content = '**重点：**后文 backtest.py a.com www.b.com https://c.com d@e.com\n\n```python\nreturn "<b>"\n```'
  const { container } = await render(MarkdownContent, { props: { content, externalLinkTags: true } })
  expect(container.querySelector('strong')?.textContent).toBe('重点：')
  expect(
    Array.from(container.querySelectorAll('a:not(.markdown-site-link)'), (link) => link.getAttribute('href')),
  ).toEqual(['http://www.b.com', 'https://c.com', 'mailto:d@e.com'])
  // The code may first be rendered plain, so this waits for the highlighted element to appear.
  await expect.poll(() => container.querySelector('.hljs-string')?.textContent, { timeout: 20_000 }).toBe('"<b>"')
})

test('notes stay to be read, and each source has a link that ends with its address', async () => {
  const content = `收盘价[注]上涨[1][2]，见https://a.com查询[3][2]

[注]: 以上价格均为结算价
[1]: https://b.com/1
[2]: ./a/report.md
[3]: SHFE.rb2605`
  const { container } = await render(MarkdownContent, { props: { content } })
  // "[1]" and "[2]" lose their brackets as links. "[3]" keeps them because SHFE.rb2605 is no
  // address, so its line stays a readable note and the "[2]" after it is a link of its own.
  expect(container.textContent).toBe(
    '收盘价[注]上涨12，见https://a.com查询[3]2[注]: 以上价格均为结算价[3]: SHFE.rb2605',
  )
  // The third address stops before "查询": Chinese text after a host does not belong to the URL.
  expect(Array.from(container.querySelectorAll('a'), (link) => link.getAttribute('href'))).toEqual([
    'https://b.com/1',
    './a/report.md',
    'https://a.com',
    './a/report.md',
  ])
})

test('chips are copied as words of their line', async () => {
  const content = `前[报告](./a/report.md)中[回测](yune://strategy-backtest/${ID})与[a.py](./a.py "yune-ref:file")及[上交所](https://www.sse.com.cn)后`
  const props = { content, externalLinkTags: true, onOpenFile() {}, onOpenAssetReference() {} }
  const { container } = await render(MarkdownContent, { props })
  getSelection()!.selectAllChildren(container)
  // The file is copied as "report.md", the last part of its path, and not as the link's text "报告".
  // A line break brought in by a chip's layout would show up in this string.
  expect(String(getSelection())).toBe('前report.md中回测-01234567与a.py及上交所后')
})

test('without handlers no link can navigate the page', async () => {
  // The stub records the call and keeps a real window from opening.
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  const targets = [
    '#/uninstall-confirm',
    '#top',
    '?x',
    'http:#/uninstall-confirm',
    'report.md',
    '/a',
    `yune://factor/${ID}`,
    'ftp://a.com',
    '//a.com/b',
  ]
  const content = targets.map((target) => `[链接](${target})`).join(' ')
  const { container } = await render(MarkdownContent, { props: { content } })
  // dispatchEvent returns false when a listener has cancelled the event, which here means that the
  // browser does not follow the link.
  const followed = Array.from(container.querySelectorAll('a'), (link) =>
    link.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true })),
  )
  // The equal length also proves that each target did become an anchor.
  expect(followed).toEqual(targets.map(() => false))
  // Only "//a.com/b" names a web page, and it is opened with "https:" added.
  expect(open.mock.calls).toEqual([['https://a.com/b', '_blank', 'noopener,noreferrer']])
})

test('an image that cannot be shown leaves its address to read', async () => {
  const screen = await render(MarkdownContent, { props: { content: '![图](http://127.0.0.1:9/a.png)' } })
  // The failed load triggers the error handler, which puts the address after the alt text.
  await expect.element(screen.getByRole('img', { name: '图 http://127.0.0.1:9/a.png' })).toBeVisible()
})

test('an image and the focus survive streaming, even when their paragraph changes its structure', async () => {
  const preview = servePreview(PNG)
  // The bold is still open here, so the image and the button start outside any strong element.
  const start = '**见 ![图](artifacts/a.png) 与 [文件](b.md) 两处'
  const screen = await render(MarkdownContent, { props: { content: start, onOpenFile() {} } })
  await expect.element(screen.getByRole('button', { name: '放大查看图片 图' })).toBeInTheDocument()
  const file = screen.getByRole('button', { name: '打开文件 b.md' })
  file.element().focus()
  // The second step closes the bold and so moves both into a new strong element; the third adds
  // further paragraphs.
  for (const more of ['内容', '内容**', '内容**\n\n下一段\n\n再一段\n\n'])
    await screen.rerender({ content: start + more })
  expect(screen.container.querySelector('strong img')?.getAttribute('src')).toBe(PNG)
  // The old image's release waits for the next tick, by which time the new one uses the same
  // entry, so nothing is fetched again.
  expect(preview).toHaveBeenCalledOnce()
  await expect.element(file).toHaveFocus()
})

test('a text that returns has its image at once, and the newer one when the file has changed', async () => {
  servePreview(PNG)
  const props = { content: '![图](artifacts/kept.png)', onOpenFile() {} }
  const first = await render(MarkdownContent, { props })
  await expect.element(first.getByRole('img', { name: '图' })).toHaveAttribute('src', PNG)
  await first.unmount()

  // Replacing a string changes only its first match, the media type; the result is a different URL
  // that still counts as an accepted image.
  const newer = PNG.replace('png', 'webp')
  servePreview(newer)
  const second = await render(MarkdownContent, { props })
  // Read without waiting, since the kept image has to be there from the first render, before the
  // new request is sent.
  expect(second.container.querySelector('img')?.getAttribute('src')).toBe(PNG)
  await expect.element(second.getByRole('img', { name: '图' })).toHaveAttribute('src', newer)
})

test('the image of a text that returns outlasts an outage, but not its file', async () => {
  servePreview(PNG)
  const props = { content: '![图](artifacts/outage.png)', onOpenFile() {} }
  const first = await render(MarkdownContent, { props })
  await expect.element(first.getByRole('img', { name: '图' })).toBeVisible()
  await first.unmount()

  // A 503 is not a refusal of the file, so the image that the text started with stays.
  const preview = vi.spyOn(workspaceApi, 'preview').mockRejectedValue({ status: 503 })
  const second = await render(MarkdownContent, { props })
  // Without this wait the next check could pass before the request had failed.
  await expect.poll(() => preview.mock.settledResults.at(-1)?.type).toBe('rejected')
  await expect.element(second.getByRole('img', { name: '图' })).toHaveAttribute('src', PNG)
  await second.unmount()

  // A 404 does concern the file: the image goes, although the text again started with it.
  preview.mockRejectedValue({ status: 404 })
  const third = await render(MarkdownContent, { props })
  await expect.element(third.getByText('图片无法加载')).toBeVisible()
})

// The gif fails the check of accepted media types. "AAAA" passes it as base64 but cannot be
// decoded, so it is found out only when the browser loads it.
test.each([PNG.replace('png', 'gif'), 'data:image/png;base64,AAAA'])(
  'an unfit preview is not shown (%#)',
  async (data) => {
    servePreview(data)
    // Without a sourcePath, "a.png" would count as an ordinary image address and not as a
    // workspace file.
    const screen = await render(MarkdownContent, {
      props: { content: '![](a.png)', sourcePath: 'b/c.md', onOpenFile() {} },
    })
    await expect.element(screen.getByText('图片无法加载')).toBeVisible()
  },
)
