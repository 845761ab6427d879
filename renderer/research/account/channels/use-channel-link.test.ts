/*
 * Drives `useChannelLink` against a stubbed service and checks its polling, pairing, unlinking and
 * failure notices. `setUp` runs the composable inside an effect scope, so stopping the scope plays
 * the part of leaving the page. Most tests move time with `wait` and then compare the recorded
 * requests with the notices. Exact request lists matter here: an extra poll would be as wrong as a
 * missing one.
 */
import { expect, test, vi } from 'vitest'
import { FeedbackStore } from '@/renderer/research/foundation/kit/notices/feedback-store'
import { toast } from '@/renderer/ui/overlays/toast'
import { later, stubService, wait } from '../testing/stub-service'
import { channelsApi } from './channels-api'
import { useChannelLink } from './use-channel-link'

/**
 * `adopt` starts polling for this entry, since it has a login id and a pending status.
 */
const PENDING = { provider: 'weixin', status: 'connecting', login_id: 'L' }
/**
 * `fetch` rejects with a TypeError when the network fails.
 */
const offline = () => Promise.reject(new TypeError('Failed to fetch'))

/**
 * `respond` receives the method and path as one text, such as "GET /channels", and decides the
 * answer. Confirmation always succeeds, so unlinking goes straight on to its request.
 */
function setUp(respond: (request: string) => unknown) {
  const service = stubService(respond)
  const feedback = new FeedbackStore().forScope('weixin')
  const onLinked = vi.fn()
  const link = service.scope.run(() =>
    useChannelLink({ provider: 'weixin', feedback, onLinked, confirm: async () => true }),
  )!
  return { ...service, link, onLinked, tones: () => feedback.items.map(({ tone }) => tone) }
}

test.each([
  [5, 5000],
  [0, 2000],
  [undefined, 2000],
  [0.5, 1000],
])('an interval of %s polls after %i ms, until the page is left', async (interval, milliseconds) => {
  // The first request goes out at once, so one is expected just before the interval ends and two
  // just after. A missing or zero interval means 2 seconds, and 0.5 is raised to the minimum of 1
  // second.
  const { link, requests, scope } = setUp(() => ({ id: 'L', status: 'scanned', interval }))
  link.adopt(PENDING)
  await wait(milliseconds - 1)
  expect(requests).toHaveLength(1)
  await wait(1)
  scope.stop()
  await wait(60_000)
  expect(requests).toHaveLength(2)
})

test('a run of failed polls shows one notice; the next run shows another', async () => {
  let isDown = true
  const { link, requests, tones } = setUp(() => (isDown ? offline() : { id: 'L', status: 'scanned' }))
  link.adopt(PENDING)
  // Polls fail at 0, 3000, 6000 and 9000 ms: four requests, one notice.
  await wait(9000)
  expect({ requestCount: requests.length, tones: tones(), status: link.state.entry.status }).toEqual({
    requestCount: 4,
    tones: ['error'],
    status: 'error',
  })
  isDown = false
  // The retry at 12 seconds succeeds and ends the run of failures, so the next failure may give a
  // notice again.
  await wait(3000)
  expect(link.state.entry.status).toBe('scanned')
  isDown = true
  await wait(9000)
  expect(tones()).toEqual(['error', 'error'])
})

test('pairing polls the list until the command was sent', async () => {
  // Changed later in the test; the stub reads it anew for each list request.
  let entry: object = { requires_pairing: true, pairing_command: '/pair 1' }
  const { link, requests, onLinked, tones } = setUp((request) =>
    request === 'GET /channels'
      ? { channels: [{ provider: 'weixin', status: 'connected', ...entry }] }
      : { id: 'L', status: 'connected' },
  )
  link.adopt(PENDING)
  // By now the login was polled once and the list twice, at 0 and 2000 ms.
  await wait(2000)
  expect({ pairing_command: link.state.entry.pairing_command, calls: onLinked.mock.calls }).toEqual({
    pairing_command: '/pair 1',
    calls: [],
  })
  // The pairing flag is absent, not false, so this also checks that an omitted flag is reset.
  entry = { has_credentials: true }
  await wait(2000)
  expect({ requires_pairing: link.state.entry.requires_pairing, tones: tones() }).toEqual({
    requires_pairing: false,
    tones: ['success'],
  })
  await wait(60_000)
  expect(requests).toEqual(['GET /channels/logins/L', 'GET /channels', 'GET /channels', 'GET /channels'])
})

test('unlinking is sent once, and a poll under way cannot undo it', async () => {
  const { link, requests } = setUp((request) =>
    request.startsWith('GET') ? later(500, { id: 'L', status: 'scanned' }) : {},
  )
  link.adopt(PENDING)
  void link.disconnectChannel()
  // The second call arrives while the first still waits for its confirmation.
  void link.disconnectChannel()
  // The poll answers after 500 ms, when a newer attempt has begun, and its "scanned" must be
  // dropped.
  await wait(60_000)
  expect(link.state.entry).toEqual({ provider: 'weixin', status: 'disconnected' })
  expect(requests).toEqual(['GET /channels/logins/L', 'DELETE /channels/weixin'])
})

test('a failed unlink is not followed by a success notice', async () => {
  const { link, tones } = setUp((request) =>
    request.startsWith('DELETE') ? offline() : { id: 'L', status: 'connected' },
  )
  // The login id remains, but the link is complete, so nothing is polled.
  link.adopt({ ...PENDING, status: 'connected', has_credentials: true })
  await link.disconnectChannel()
  await wait(2000)
  expect({ tones: tones(), has_credentials: link.state.entry.has_credentials, busy: link.state.busy }).toEqual({
    tones: ['error'],
    has_credentials: true,
    busy: null,
  })
})

test('an unlink that is refused after its page was left is told', async () => {
  const told = vi.spyOn(toast, 'error').mockReturnValue()
  const refusal = Response.json({ detail: '操作过于频繁' }, { status: 429 })
  const { link, scope } = setUp(() => later(500, refusal))
  const done = link.disconnectChannel()
  // Lets the confirmation finish and the request start; stopping the scope earlier would cancel
  // the unlink.
  await wait()
  scope.stop()
  await wait(500)
  await done
  expect(told.mock.calls).toEqual([['解绑“微信”：操作过于频繁', undefined]])
})

// The last case depends on the request timing out within the minute. A failed start must release
// `busy` and must not begin to poll.
test.each([
  ['is empty', {}],
  ['has no id', { status: 'connecting' }],
  ['never ends', new Promise(() => {})],
])('a login response that %s gives a notice and can be retried', async (_, response) => {
  const { link, requests, tones } = setUp(() => response)
  void link.connectChannel()
  await wait(60_000)
  expect({ tones: tones(), busy: link.state.busy, requests }).toEqual({
    tones: ['error'],
    busy: null,
    requests: ['POST /channels/weixin/login'],
  })
})

// Slashes and question marks are escaped within the segment. A segment of two dots is escaped
// twice, because URL parsing treats "%2E%2E" as a step up as well.
test('a provider cannot change the path', async () => {
  const { requests } = setUp(() => ({ status: 'error' }))
  await channelsApi.disconnect('../sessions/1')
  await channelsApi.disconnect('..')
  await channelsApi.login('a?b')
  expect(requests).toEqual([
    'DELETE /channels/..%2Fsessions%2F1',
    'DELETE /channels/%252E%252E',
    'POST /channels/a%3Fb/login',
  ])
})
