/*
 * Runs the chat composables against a mocked HTTP layer and a fake agent service, on fake timers.
 * Before each test the scope, history pages and service are rebuilt, so a chat can be opened only
 * inside a test. A test then sends a question, feeds events into the reply's stream and compares
 * the visible text with what it expects. History pages are looked up at the moment of each
 * request, so changing them between two polls plays a server that has stored more in the meantime.
 */
import { afterEach, beforeEach, expect, test, vi, type Mock } from 'vitest'
import { effectScope, ref, type EffectScope } from 'vue'
import { httpGet } from '@/renderer/shell/http'
import type { AgentMessage } from '@/common/bridge'
import { endLogin } from '@/renderer/shell/auth/login-signal'
import { toast } from '@/renderer/ui/overlays/toast'
import { readAgentEvent } from './stream/events'
import { playAgentService } from './testing/agent-service'
import { useAgentMessages } from './use-agent-messages'
import { useStrategyChat } from './use-strategy-chat'
import { useChatHistory } from './use-chat-history'
import { useChatSending } from './use-chat-sending'

// Vitest moves these mocks above the imports, so their factories must not read the variables
// declared below.
vi.mock('@/renderer/shell/http', () => ({
  httpGet: vi.fn(),
  resolveBaseUrl: () => 'http://agent',
  isHttpRequestError: () => false,
}))
vi.mock('@/renderer/ui/overlays/toast', () => ({ toast: { error: vi.fn() } }))
vi.mock('@/renderer/shell/auth/session', () => ({ getToken: () => 'token', getUserId: () => '7' }))

/**
 * Even with 0 ms this lets pending promise callbacks run, which the stream and the mocked requests
 * need.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const log = (content: string, fields = {}) => ({ type: 'log', content, ...fields })
/**
 * The answer carries the id even when the question is overridden, so repeated questions can still
 * be told apart.
 */
const stored = (id: number, message = `问${id}`) => ({ id, message, analysis: `答${id}` })

let scope: EffectScope
/**
 * Belongs to the latest streamed reply; a new request to the service replaces it.
 */
let body: ReadableStreamDefaultController<Uint8Array>
let pages: object[][]
let service: Mock<(message: AgentMessage) => Promise<Response>>
let answer: (response: Response | Promise<Response>) => void
/**
 * Counted up before use, so the first id is 6 and no panel shares the default strategy 5.
 */
let lastId = 5

/**
 * Everything is created inside the test's scope, so stopping that scope ends its watchers and
 * timers.
 */
function openChat() {
  return scope.run(() => {
    const store = useAgentMessages(ref(false))
    const input = ref('')
    const scroll = {
      shouldFollowChatBottom: ref(true),
      scrollToBottom() {},
      // The stub must still call `prepend`, as that is the work it is handed.
      keepPosition: async (prepend: () => void) => prepend(),
    }
    const target = { workflowLiveTradingId: 'wlt', isFirmofferMode: true }
    const sending = useChatSending(
      store,
      input,
      scroll.scrollToBottom,
      () => target,
      () => {},
    )
    return {
      ...store,
      ...sending,
      ...useChatHistory(5, store, scroll, sending.isSending),
      /** The reply stays open. */
      async ask(text: string, events: (object | string)[] = []) {
        input.value = text
        sending.send()
        // Strings go out as they are, which lets "[DONE]" through unquoted; objects become JSON.
        // The blank line ends an event. Nothing is awaited after `send`, so the service must have
        // been called by then, or `body` would be missing or stale.
        const frames = events.map((event) => `data: ${typeof event === 'string' ? event : JSON.stringify(event)}\n\n`)
        // Byte by byte, so that every character is split.
        for (const byte of new TextEncoder().encode(frames.join(''))) body.enqueue(Uint8Array.of(byte))
        await pass()
      },
      async end() {
        body.close()
        await pass()
      },
      // The turn, the text without tags and line breaks, then "…" while loading: an open reply 甲
      // in turn 2 gives "2甲…". Entities stay escaped.
      shown: () =>
        store.messages.value.map(
          ({ turnIndex, content, loading }) => `${turnIndex}${content.replace(/<[^>]+>|\n/g, '')}${loading ? '…' : ''}`,
        ),
    }
  })!
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.mocked(toast.error).mockClear()
  scope = effectScope()
  pages = []
  // `pageNo` counts from 1. With no pages set, `items` is undefined and the total is 0.
  vi.mocked(httpGet).mockImplementation(async (_url, query) => ({
    code: 0,
    data: { items: pages[(query as { pageNo: number }).pageNo - 1], pagination: { totalPages: pages.length } },
  }))
  // A stream calls `start` while it is being constructed, so `body` is set before the response is
  // handed over.
  service = vi.fn(async () => new Response(new ReadableStream({ start: (controller) => (body = controller) })))
  playAgentService(service)
})
afterEach(() => {
  // Stopped while the clock is still fake, because fake timers have to be cleared by the fake
  // functions.
  scope.stop()
  vi.useRealTimers()
})

// Each case lists the events and then the expected messages. A shared pair id or category joins
// neighbouring logs, with case ignored ("a" and "A"), but skill calls stay apart.
test.each([
  ['plain text', ['共', '2', '手', '[DONE]'], ['共2手']],
  ['one pair', [log('甲', { log_pair_id: 'p' }), log('乙', { log_pair_id: 'p' }), log('丙')], ['甲乙', '丙']],
  [
    'categories',
    [log('甲', { category: 'a' }), log('乙', { category: 'A' }), log('丙', { category: 'b' })],
    ['甲乙', '丙'],
  ],
  ['skill calls', [log('甲', { category: 'Skill' }), log('乙', { category: 'skill' })], ['甲', '乙']],
  ['alternating kinds', [log('甲'), { delta: '乙' }, log('丙'), { analysis: '丁' }], ['甲', '乙', '丙', '丁']],
  ['a reply in its last event', [{ type: 'started' }, { event: 'done', content: '甲' }], ['甲']],
  [
    'unknown types',
    [
      { type: 'x', chunk: '甲' },
      { type: 'y', data: '乙' },
    ],
    ['甲乙'],
  ],
  ['an error at the end', [log('甲'), { type: 'error', message: '<超时>' }], ['甲', '&lt;超时&gt;']],
  ['an error that is overcome', [log('甲'), { type: 'error' }, log('乙')], ['甲乙']],
])('streams %s', async (_, events, contents) => {
  const chat = openChat()
  await chat.ask('问', events)
  await chat.end()
  expect(chat.shown()).toEqual(['问', ...contents].map((text) => `1${text}`))
})

// The number exceeds 2^53, so a plain `JSON.parse` would round it to 1234567890123456800.
test('a logged object keeps every digit', () => {
  const data = '{"type":"log","content":{"id":1234567890123456789}}'
  expect(readAgentEvent({ event: 'message', data })?.text).toBe('{"id":1234567890123456789}')
})

test('a stored decision keeps every digit', async () => {
  const chats = '{"data":{"items":[{"message":"撤单","analysis":"可以","decisions":[{"remark":1234567890123456789}]}]}}'
  // Hands the raw text to the parser that the caller passes in; returning a ready object would
  // bypass the step being tested.
  vi.mocked(httpGet).mockImplementation(async (_url, _query, options) => {
    const parse = options?.transformResponse as (text: string) => never
    return parse(chats)
  })
  const chat = openChat()
  await pass()
  expect(chat.shown()[1]).toContain('1234567890123456789')
})

test('the cards of a step are linked across the columns by one colour', async () => {
  const chat = openChat()
  const right = { view_effect: 'Right_panel' }
  // 甲 and 丁 share pair p on the left, so they end up as two entries of one card, titled by the
  // later agent name. 乙 and 丙 go to the right as separate cards.
  await chat.ask('问', [
    log('甲', { log_pair_id: 'p' }),
    log('乙', { log_pair_id: 'p', ...right }),
    log('丙', { log_pair_id: 'q', ...right }),
    log('丁', { log_pair_id: 'p', agent_name: '风控' }),
  ])
  expect(service.mock.lastCall).toEqual([
    {
      url: 'http://agent/api/workflow-live-trading/chat-stream',
      headers: { 'Content-Type': 'application/json', uid: '7', Authorization: 'token', 'tidewheel-auth': '2' },
      body: '{"workflow_live_trading_id":"wlt","chat_message":"问"}',
    },
  ])
  expect(chat.leftDisplayItems.value).toMatchObject([
    { kind: 'user' },
    { title: '风控', entries: [{}, {}], loading: true },
  ])
  // Pair q has a card on the right only, so it is not linked.
  expect([...chat.linkedPairGroupKeySet.value]).toEqual(['1::p'])
  // Group p comes first and takes the first palette set on both sides; q takes the second.
  expect([...chat.sliceThemeMap.value].map(([key, { border }]) => key + border)).toEqual([
    'left-slice-1-p#5A2A74',
    'right-slice-1-p#5A2A74',
    'right-slice-1-q#D0A020',
  ])
})

test('a stop keeps all the text that has arrived, and a refusal says why', async () => {
  const chat = openChat()
  const long = '长'.repeat(2000)
  await chat.ask('一', [long, '尾', log('步骤')])
  // No clock time has passed since the text arrived, so anything still waiting on a timer must be
  // shown rather than dropped.
  chat.pauseResponse()
  await pass(1000)
  // The stop note is added to the text, although a step came after it.
  expect(chat.shown()).toEqual(['1一', `1${long}尾已手动停止`, '1步骤'])
  service.mockResolvedValueOnce(new Response('<html>', { status: 403 }))
  await chat.ask('二')
  // Retries until it holds, so it does not matter how many promise steps reading the refused body
  // takes. The first three messages belong to the stopped turn.
  await vi.waitFor(() => expect(chat.shown().slice(3)).toEqual(['2二', '2发送失败: HTTP 403']))
})

test('a reply that breaks off keeps its text and ends with the reason, so that it does not look complete', async () => {
  const chat = openChat()
  await chat.ask('问', [log('步骤'), { analysis: '卖出' }])
  // Unlike `end`, this fails the stream, so the reader sees a broken connection and not a normal
  // finish.
  body.error(new TypeError('network error'))
  await pass()
  expect(chat.shown()).toEqual([
    '1问',
    '1步骤',
    '1卖出',
    '1与智能体服务的连接已中断，消息可能已被执行，请核对实际状态后再操作',
  ])
})

/**
 * Every panel has its own scope and can be closed alone. The tests must close it themselves, as
 * `afterEach` stops only the shared one.
 */
function openPanel(strategyId = 5) {
  const panel = effectScope()
  const inputMessage = ref('')
  const scroll = {
    shouldFollowChatBottom: ref(true),
    scrollToBottom() {},
    keepPosition: async (prepend: () => void) => prepend(),
  }
  const options = {
    isFirmofferMode: true,
    firmofferName: '沪铜',
    workflowLiveTradingId: 'wlt',
    allMessagesOnLeft: false,
  }
  const chat = panel.run(() => useStrategyChat({ inputMessage, scroll, options }, strategyId))!
  const texts = () => chat.store.messages.value.map(({ content }) => content.replace(/<[^>]+>|\n/g, ''))
  return { ...chat.sending, inputMessage, texts, close: () => panel.stop() }
}
const arrive = (text: string) => body.enqueue(new TextEncoder().encode(`data: ${text}\n\n`))

test('a reply runs on while its panel is away, and the next panel can stop it', async () => {
  const first = openPanel()
  first.inputMessage.value = '问'
  first.send()
  await pass()
  arrive('甲')
  await pass()
  // Stops the panel's scope but not the stream, so 乙 still arrives with no panel open.
  first.close()
  arrive('乙')
  await pass(1000)

  const second = openPanel()
  expect({ isSending: second.isSending.value, texts: second.texts() }).toEqual({
    isSending: true,
    texts: ['问', '甲乙'],
  })
  second.pauseResponse()
  await pass(1000)
  expect({ isSending: second.isSending.value, texts: second.texts() }).toEqual({
    isSending: false,
    texts: ['问', '甲乙已手动停止'],
  })
  second.close()
  // Neither the finished reply nor the two closed panels may leave a timer behind.
  expect(vi.getTimerCount()).toBe(0)
})

/**
 * Expected where the command may have been carried out. Only the 503 with a readable message
 * counts as a plain failure to send; the 502 with an HTML body does not.
 */
const LOST = '与智能体服务的连接已中断，“全部平仓”可能已被执行，请核对实际状态后再操作'
test.each([
  ['a refusal', () => answer(new Response('{"message":"服务繁忙"}', { status: 503 })), '“全部平仓”发送失败，服务繁忙'],
  ['a lost reply', () => answer(Promise.reject(new Error())), LOST],
  ['an empty reply', () => answer(new Response('')), LOST],
  ['a reply that is no stream of events', () => answer(new Response('{"code":1}')), LOST],
  ['a broken service', () => answer(new Response('<html>', { status: 502 })), LOST],
  [
    'an error within the reply',
    async () => {
      answer(new Response(new ReadableStream({ start: (controller) => (body = controller) })))
      await pass()
      arrive('{"type":"error","message":"模型服务暂时不可用"}')
    },
    '智能体处理“全部平仓”时出错，可能未全部执行：模型服务暂时不可用',
  ],
])('%s is told to a user who has left the panel, until the login ends', async (_case, fail, text) => {
  // The request stays pending until the case calls `answer`, which gives the panel time to close
  // first.
  service.mockImplementation(() => new Promise((resolve) => (answer = resolve)))
  // The first round only leaves the panel and expects a toast; the second also ends the login and
  // expects none. Hence exactly one call in total.
  for (const leave of [() => {}, endLogin]) {
    const panel = openPanel(++lastId)
    panel.inputMessage.value = '全部平仓'
    panel.send()
    panel.close()
    leave()
    await fail()
    await pass()
  }
  expect(vi.mocked(toast.error).mock.calls).toEqual([[`沪铜：${text}`]])
})

test('older history waits for the end of a reply, and overlapping pages show each chat once', async () => {
  // Chat 3 is on both pages. Only the text after the marker is shown as its question, and "None."
  // gives no question at all.
  pages = [[stored(3, '提示 ## USER CHAT MESSAGE\n 问3')], [stored(2, 'None.'), stored(3)]]
  const chat = openChat()
  await pass()
  // Not awaited: it finishes only after the reply does, so awaiting it here would hang.
  void chat.loadOlder()
  await chat.ask('新', ['甲'])
  expect(chat.shown()).toEqual(['1问3', '1答3', '2新', '2甲…'])
  await chat.end()
  // The older chat becomes turn 1 and the later turns move up by one.
  expect(chat.shown()).toEqual(['1答2', '2问3', '2答3', '3新', '3甲'])
})

test('older history that could not be read stays missing, and says so, while the newest is polled', async () => {
  pages = [[stored(2)], [stored(1)]]
  const chat = openChat()
  await pass()
  // Hits the very next read, which is the one for the older page.
  vi.mocked(httpGet).mockRejectedValueOnce(new Error())
  await chat.loadOlder()
  await pass(12_000)
  // Successful polls of the newest page must not clear this failure.
  expect(chat.reads.failure).toBe('加载对话记录失败')
  await chat.reads.retry()
  expect({ failure: chat.reads.failure, shown: chat.shown() }).toEqual({
    failure: '',
    shown: ['1问1', '1答1', '2问2', '2答2'],
  })
})

test('a turn that ends before the first history comes shows once, also when the same was asked before', async () => {
  let respond = (_response: object) => {}
  // Holds back the first history read until `respond` is called, after the turn has ended.
  vi.mocked(httpGet).mockReturnValueOnce(new Promise((resolve) => (respond = resolve)) as never)
  const chat = openChat()
  await chat.ask('调仓', ['甲'])
  await chat.end()
  // The late response knows only chat 1. 答2 can come only from a further read of these pages,
  // which replaces the streamed turn.
  pages = [[stored(1, '调仓'), stored(2, '调仓')]]
  respond({ code: 0, data: { items: [stored(1, '调仓')] } })
  await pass()
  expect(chat.shown()).toEqual(['1调仓', '1答1', '2调仓', '2答2'])
})

test('the poll keeps a streamed turn until it is stored, and ends with the panel', async () => {
  const chat = openChat()
  await chat.ask('问2', ['甲'])
  await chat.end()
  // The server does not know 问2 yet, so the streamed turn must survive this poll.
  pages = [[stored(1)]]
  await pass(12_000)
  expect(chat.shown()).toEqual(['1问1', '1答1', '2问2', '2甲'])
  pages = [[stored(1), stored(2)]]
  await pass(12_000)
  expect(chat.shown()).toEqual(['1问1', '1答1', '2问2', '2答2'])
  scope.stop()
  expect(vi.getTimerCount()).toBe(0)
})

test('a poll reads on until it meets a known chat, but only one page while none is known', async () => {
  const history = Array.from({ length: 12 }, (_, at) => stored(at + 1))
  // For 12 the pages hold chats 8–12 and 3–7; for 5 they hold 1–5 and nothing.
  const pagesOf = (count: number) => [
    history.slice(count - 5, count),
    history.slice(Math.max(0, count - 10), count - 5),
  ]
  vi.mocked(httpGet).mockRejectedValueOnce(new Error())
  const chat = openChat()
  pages = pagesOf(5)
  await pass(12_000)
  expect(chat.reads.failure).toBe('')
  for (const { id } of history.slice(5)) {
    await chat.ask(`问${id}`, ['甲'])
    await chat.end()
  }
  // Page one has no stored chat that is known already, so the poll must go on to page two, where
  // it meets 3–5. Otherwise 6 and 7 would keep their streamed 甲.
  pages = pagesOf(12)
  await pass(12_000)
  expect(chat.shown()).toEqual(history.flatMap(({ id }) => [`${id}问${id}`, `${id}答${id}`]))
})

test('a stored chat replaces one turn of a repeated question, and the attempt that failed before it', async () => {
  const chat = openChat()
  service.mockRejectedValueOnce(new Error())
  await chat.ask('继续')
  for (const reply of ['甲', '乙']) {
    await chat.ask('继续', [reply])
    await chat.end()
  }
  pages = [[stored(1, '继续')]]
  await pass(12_000)
  // The one stored chat takes the place of the failed attempt and of 甲; 乙 stays as the turn after
  // it.
  expect(chat.shown()).toEqual(['1继续', '1答1', '2继续', '2乙'])
})
