/*
 * Exercises a session against a scripted service: answering or closing an agent's question,
 * restoring the context, and rating a run. Each test registers replies by method and path, acts on
 * the mounted session, then checks both the session's state and the requests that were sent.
 * Holding a reply back makes the state in between visible. The expected errors are the zh-CN
 * sentences, compared literally.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { UserInputRequest } from '@/renderer/research/foundation/records/sessions'
import { isOpenInput } from './input-rules'
import {
  mountSession,
  openWindow,
  Refusal,
  sessionOf,
  settle,
  snapshotOf,
  turnOf,
  type Service,
} from './testing/helpers'

let service: Service
beforeEach(async () => {
  ;({ service } = await openWindow())
})
// Timers and globals belong to the whole test process, so they are put back before the next test.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * The version and ids return in the expected request bodies, so changing them here means changing
 * those too.
 */
const question: UserInputRequest = {
  id: 'q',
  session_id: 'a',
  path_id: 'p',
  run_id: 'r1',
  version: 3,
  status: 'pending',
  questions: [],
}
const answers = { x: { selected_option_ids: ['1'], custom_text: null } }

/**
 * Replies are registered before mounting, because opening the session already asks for them. The
 * blocked flag follows from whether there are requests.
 */
async function mount(requests: UserInputRequest[] = []) {
  service
    .on('GET /sessions/a', snapshotOf(sessionOf('a'), { user_inputs: { requests, blocked: requests.length > 0 } }))
    .on('GET /sessions/a/turns', { path_revision: '1', turns: [turnOf(1)] })
  const mounted = await mountSession()
  await mounted.session.open('a')
  return mounted
}

describe('an agent question', () => {
  const ANSWER = 'POST /sessions/a/user-inputs/q/answer'
  const answered = { ...question, status: 'answered' as const, delivery_state: 'resuming' as const }

  test('is answered and the continuing run is followed', async () => {
    const { session } = await mount([question])
    service.on(ANSWER, { request: answered, run_id: 'r2' })
    // The reload is held, so the checks below see what the answer's own reply did, before any
    // fresh snapshot comes in.
    const release = service.hold('GET /sessions/a')
    const done = session.answer(question, answers, 'id')
    await settle()
    expect(service.last(ANSWER)?.body).toEqual({ version: 3, request_id: 'id', answers })
    expect({
      inputs: session.inputs,
      needsInputAnswer: session.needsInputAnswer,
      isFollowed: service.isFollowed('r2'),
    }).toEqual({ inputs: [answered], needsInputAnswer: false, isFollowed: true })
    await release()
    await done
    // The snapshot registered by mount still lists the question as pending; it must not undo the
    // answer.
    expect(session.inputs).toEqual([answered])
  })

  // The first case differs in the path of the question being answered, the second in the run named
  // by the reply: r7 instead of r1.
  test.each([
    ['the path has changed', { ...question, path_id: 'old' }, {}, '会话路径已变化，请刷新后重新选择。'],
    [
      'the reply is for another',
      question,
      { request: { ...answered, run_id: 'r7' } },
      '问答响应与当前会话路径不匹配，请刷新后重试。',
    ],
  ])('%s', async (_, asked, answer, error) => {
    const { session } = await mount([question])
    service.on(ANSWER, answer)
    await expect(session.answer(asked, answers, 'id')).rejects.toThrow(error)
  })

  test('is open until its answer is delivered, also in a way unknown here', () => {
    // The cast lets the test pass delivery states that the type may not list.
    const isOpen = (state: string | null) =>
      isOpenInput({ ...question, status: 'answered', delivery_state: state as 'resumed' })
    expect([null, 'rpc_sent', 'uncertain', 'resumed', 'acknowledged'].filter(isOpen)).toEqual([
      null,
      'rpc_sent',
      'uncertain',
    ])
  })

  test('answered elsewhere reaches the card as a conflict', async () => {
    const { session } = await mount([question])
    service.on(ANSWER, new Refusal(409))
    // The status has to survive, so that the card can tell a conflict from other failures.
    await expect(session.answer(question, answers, 'id')).rejects.toMatchObject({ name: 'ApiError', status: 409 })
  })

  test('is closed together with its run', async () => {
    const { session } = await mount([question])
    service.on('POST /sessions/a/abort', undefined as never)
    // Without the hold the abort could finish at once, and neither the stopping flag nor the
    // refusal of a second attempt could be observed.
    const release = service.hold('POST /sessions/a/abort')
    const closed = session.cancelInput(question)
    expect(session.stopping).toBe(true)
    await expect(session.cancelInput(question)).rejects.toThrow('会话操作进行中，请稍后重试。')
    await release()
    await closed
    expect(service.last('POST /sessions/a/abort')?.body).toEqual({ user_input_id: 'q', version: 3 })
    expect(session.stopping).toBe(false)
  })
})

describe('restoring the context', () => {
  const context = (state: string, job?: object) => ({ state, revision: 2, job, messages: [] })
  const JOB = 'GET /session-context-jobs/j'

  test('waits for a job that is already running', async () => {
    const { session } = await mount()
    service.on('GET /sessions/a/context', context('recovering', { id: 'j', status: 'running' }))
    service.on(JOB, { id: 'j', status: 'running' })
    const restored = session.recoverContext()
    await settle()
    expect(session).toMatchObject({ contextWorking: true, contextBlocked: true })
    await settle(1000)
    // Both replies change together: once the job is completed, the context is expected to read as
    // ready. The count of 2 below covers one look that found it running and one that found it
    // completed.
    service.on(JOB, { id: 'j', status: 'completed' }).on('GET /sessions/a/context', context('ready'))
    await settle(1000)
    expect(await restored).toEqual(context('ready'))
    expect(session.contextWorking).toBe(false)
    expect(service.count(JOB)).toBe(2)
  })

  test('reports why it failed', async () => {
    const { session } = await mount()
    service.on('GET /sessions/a/context', context('recovery_required'))
    service.on('POST /sessions/a/context/ensure', { id: 'j', status: 'failed', error: { message: '备份已损坏' } })
    // A failed job resolves to null instead of rejecting, and the job's own message becomes the
    // session's error.
    expect({ contextAction: await session.contextAction('ensure'), error: session.error }).toEqual({
      contextAction: null,
      error: '备份已损坏',
    })
    // The revision is the one in the context reply above.
    expect(service.last('POST /sessions/a/context/ensure')?.body).toMatchObject({ expected_revision: 2 })
  })
})

test('ratings show immediately, are saved in order, and only the last click is rolled back on failure', async () => {
  const { session } = await mount()
  const RATE = 'PUT /sessions/a/feedback'
  service.on(RATE, undefined as never)
  // A second click on the same rating withdraws it, so the three clicks are sent as up, null and
  // down.
  const clicks = [
    session.sendFeedback('r1', 'up'),
    session.sendFeedback('r1', 'up'),
    session.sendFeedback('r1', 'down'),
  ]
  // Read before anything is awaited, which proves the rating does not wait for the service.
  expect(session.feedback.get('r1')).toBe('down')
  await Promise.all(clicks)
  expect(service.requests.filter(({ method }) => method === 'PUT').map(({ body }) => body.rating)).toEqual([
    'up',
    null,
    'down',
  ])
  await session.refresh(true)
  expect(session.feedback.get('r1')).toBe('down')
  // Refuses up and accepts everything else, so a failure can be placed before a success.
  service.on(RATE, ({ body }: { body: { rating?: unknown } }) => (body.rating === 'up' ? new Refusal(500) : {}))
  await Promise.all([session.sendFeedback('r1', 'up'), session.sendFeedback('r1', 'down')])
  // The refused up was already replaced by down, so its failure neither restores an older rating
  // nor reports an error.
  expect({ r1: session.feedback.get('r1'), error: session.error }).toEqual({ r1: 'down', error: '' })
  // Now the refused click is the last one: up shows at first, then the rating returns to the saved
  // down and the error appears.
  const failed = session.sendFeedback('r1', 'up')
  expect(session.feedback.get('r1')).toBe('up')
  await failed
  expect({ r1: session.feedback.get('r1'), error: session.error }).toEqual({
    r1: 'down',
    error: '本次请求未完成，暂时无法确认原因，请稍后重试。',
  })
})
