/*
 * Checks the analytics module against a stubbed page: `script` stands for the script tag, `umami`
 * is a fake that appears in `scriptLoads`, and `sent` records identities and page views in one
 * list so that their order can be compared.
 */
import { beforeEach, expect, test, vi } from 'vitest'

let script: EventTarget | null
let analytics: typeof import('./analytics')
const sent: unknown[] = []

beforeEach(async () => {
  sent.length = 0
  script = new EventTarget()
  vi.stubGlobal('document', { querySelector: () => script })
  vi.stubGlobal('location', { hash: '#/notice?a=1' })
  vi.stubGlobal('umami', undefined)
  // The module keeps its queue and identities in module variables, so each test needs a fresh
  // import, made after the globals are stubbed.
  vi.resetModules()
  analytics = await import('./analytics')
})

function scriptLoads() {
  vi.stubGlobal('umami', {
    track: (describe: (defaults: object) => object) => sent.push(describe({ screen: '1300x890' })),
    identify: (id: string) => sent.push(id),
  })
  script?.dispatchEvent(new Event('load'))
}
const view = (url: string, title?: string) => ({
  screen: '1300x890',
  url,
  hostname: 'corvane',
  ...(title && { title }),
})

test('what happens before the script has loaded is sent after it, the identity first', () => {
  analytics.trackPageView('/login', '登录')
  analytics.syncAnalyticsIdentity(' 7 ')
  analytics.trackPageView('/chat')
  expect(sent).toEqual([])
  scriptLoads()
  expect(sent).toEqual(['corvane:7', view('/login', '登录'), view('/chat')])
})

test('an identity is sent once, and a reset only after one', () => {
  scriptLoads()
  analytics.syncAnalyticsIdentity('0')
  // The second 7 equals the identity already sent, null sends the reset, and the empty id finds
  // nothing left to reset.
  for (const id of ['7', '7', null, '', '8']) analytics.syncAnalyticsIdentity(id)
  expect(sent).toEqual(['corvane:7', '', 'corvane:8'])
})

test('performance events carry the route instead of the file URL', () => {
  const payload = { url: 'file:///C:/Corvane/index.html', lcp: 300 }
  expect(globalThis.umamiBeforeSend?.('performance', payload)).toEqual({
    url: '/notice?a=1',
    hostname: 'corvane',
    lcp: 300,
  })
  expect(globalThis.umamiBeforeSend?.('event', payload)).toBe(payload)
})

// The `/login` view is dropped because there is no tag, but the identity stays pending and goes
// out when the later `/chat` view starts waiting for the load event.
test('a build without the script sends nothing and keeps nothing', () => {
  script = null
  analytics.trackPageView('/login')
  analytics.identifyAnalyticsUser('7')
  script = new EventTarget()
  analytics.trackPageView('/chat')
  scriptLoads()
  expect(sent).toEqual(['corvane:7', view('/chat')])
})
