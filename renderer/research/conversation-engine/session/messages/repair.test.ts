/*
 * Runs repair requests through a mounted session against a served conversation, and judges them by
 * the messages that reach the service. A request passes its checks, the navigation and a read of
 * the open questions before anything is sent, so each test serves that read and then counts the
 * posts. The tests cover repeated presses, a blocked conversation, a user who has moved on and a
 * copy that was taken back.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { openWindow, Refusal, type Service } from '../testing/helpers'
import { mountReady, SEND, serveConversation } from '../testing/messages'

let service: Service
beforeEach(async () => {
  ;({ service } = await openWindow())
  serveConversation(service, 'a')
  serveConversation(service, 'b')
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

describe('a repair request', () => {
  const request = {
    text: 'mend it',
    referenceKey: 'run:1',
    isTransitioning: () => false,
    isOnChat: () => true,
    navigate: async (guard: () => boolean) => guard(),
  }

  test('is sent once, keeps the composer, and retries an uncertain attempt unchanged', async () => {
    const { session } = await mountReady('a')
    service.on('GET /sessions/a/user-inputs', { requests: [], blocked: false }).on(SEND, new Refusal(500))
    session.draft = 'mine'
    await Promise.all([session.submitRepair(request), session.submitRepair(request)])
    // The two calls above share one key while the first is in flight, so they make one post. Its
    // 500 leaves an uncertain snapshot, which this third call finds by its text and sends again:
    // two posts, one id.
    await session.submitRepair(request)
    const ids = service.requests.filter(({ path }) => path.endsWith('/messages')).map(({ body }) => body.request_id)
    expect({ idCount: ids.length, size: new Set(ids).size, draft: session.draft }).toEqual({
      idCount: 2,
      size: 1,
      draft: 'mine',
    })
  })

  test('is refused while the agent waits for an answer, and dropped when the user moved on', async () => {
    const { session } = await mountReady('a')
    service.on('GET /sessions/a/user-inputs', { requests: [], blocked: true })
    await expect(session.submitRepair(request)).rejects.toThrow('请先完成会话中的选择，再发送请求。')
    await session.open('b')
    // The guard was taken while b was open, so opening a makes it answer false and nothing is
    // sent.
    async function navigate(guard: () => boolean): Promise<boolean> {
      await session.open('a')
      return guard()
    }
    await session.submitRepair({ ...request, navigate })
    expect(service.count(SEND)).toBe(0)
  })
  test('is sent although the same text was taken back from the queue without an answer', async () => {
    const { session } = await mountReady('a')
    service.on('GET /sessions/a/user-inputs', { requests: [], blocked: false })
    const copy = { request_id: 'x', queue_id: 'q', text: request.text, delivery_mode: 'queue', status: 'uncertain' }
    Object.assign(session, { snapshots: [copy] })
    await session.submitRepair(request)
    expect(service.count(SEND)).toBe(1)
  })
})
