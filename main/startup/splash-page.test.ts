/*
 * Checks the splash markup through its visible results: escaped text, the links offered for each
 * kind of page, and the wording of the slow-start reminder.
 */
import { expect, test } from 'vitest'
import { buildStartupReminder, renderSplashPage, type SplashButton } from './splash-page'

/**
 * Joins each link's action and label; the close link has no label and yields plain 'quit'.
 */
const links = (html: string) =>
  [...html.matchAll(/<a.*?velko-startup:\/\/(\w+)".*?>(.*?)<\/a>/g)].map((m) => m[1] + m[2])

test('texts are shown as text', () => {
  const html = renderSplashPage({ error: '<b>"坏"</b>' })
  expect(html).toContain('&lt;b&gt;&quot;坏&quot;&lt;/b&gt;')
  // A data URL that is not a picture falls back to the written name.
  expect(renderSplashPage({ logoDataUrl: 'data:text/html;base64,PGI+' })).toContain('>Corvane</span>')
})

test.each([
  ['loading', {}, ['quit']],
  ['a hint', { notice: '请稍候' }, ['quit']],
  ['an error', { error: '失败', notice: '请稍候' }, ['quit', 'quit退出', 'retry重试']],
  [
    'an unknown button',
    { error: '失败', buttons: [{ action: 'open', label: '打开' } as unknown as SplashButton] },
    ['quit'],
  ],
])('%s offers its links', (_name, options, expected) => {
  expect(links(renderSplashPage(options))).toEqual(expected)
})

// The time is rounded down to half minutes: 119 seconds reads as 90.
test.each([
  [12_000, true, '启动较慢，可能受网络影响，请稍候…', 0],
  [45_000, false, '启动较慢，可能受网络影响，请稍候…', 0],
  [30_000, true, '已等待约 30 秒，', 2],
  [119_000, true, '已等待约 90 秒，', 2],
])('after %i ms (restart allowed: %s) the reminder is "%s"', (elapsed, allowRestart, text, buttons) => {
  const reminder = buildStartupReminder(elapsed, allowRestart)
  expect(reminder.notice).toContain(text)
  expect(reminder.buttons ?? []).toHaveLength(buttons)
})
