/*
 * Lets the agent service and the trading backend talk over real local ports, and compares what a
 * chat streams with what the history keeps. `ask` starts a fresh agent for each question and
 * resolves only once the stream has ended, so a cut or cancelled reply rejects.
 */
import type { AddressInfo } from 'node:net'
import type { FastifyInstance } from 'fastify'
import { expect, onTestFinished, test } from 'vitest'
import { useBackend } from '../backend/testing/backend'
import { listen } from '../service'
import { createAgentService } from './service'

const backend = useBackend()

async function portOf(service: FastifyInstance): Promise<number> {
  await listen(service, 0)
  return (service.server.address() as AddressInfo).port
}

async function ask(message: string, signal?: AbortSignal): Promise<string> {
  const agent = await createAgentService(await portOf(backend.service()))
  onTestFinished(() => agent.close())
  const response = await fetch(`http://127.0.0.1:${await portOf(agent)}/api/workflow-live-trading/chat-stream`, {
    method: 'POST',
    signal,
    headers: { 'content-type': 'application/json', origin: 'http://localhost' },
    body: JSON.stringify({ workflow_live_trading_id: 'wlt-505', chat_message: message }),
  })
  expect(response.headers.get('access-control-allow-origin')).toBe('http://localhost')
  return response.text()
}

const latestChat = async () =>
  (await backend.read('strategies/chats?productStrategyId=505&pageNo=1&pageSize=5')).items.at(-1)

test('the streamed result is the one that the history keeps', async () => {
  // Matches only data that begins with a brace, which leaves out the closing `[DONE]`. JSON
  // escapes line breaks, so one line holds a whole event.
  const events = [...(await ask('现在怎么操作')).matchAll(/^data: (\{.*)$/gm)].map(([, data]) => JSON.parse(data))
  const result = JSON.parse(events.flatMap(({ type, content }) => (type === 'analysis' ? content : [])).join(''))
  expect(result.analysis).toContain('AU2604')
  expect(await latestChat()).toMatchObject({ message: '现在怎么操作', ...result })
}, 30_000)

test('a dropped reply fails and is not stored', async () => {
  const before = await latestChat()
  await expect(ask('断线')).rejects.toThrow('terminated')
  // The script for this word has no result, so there is nothing to store.
  expect(await latestChat()).toEqual(before)
}, 30_000)

test('a cancelled reply is stored as far as it got', async () => {
  // The text has at least 20,000 characters, sent 20 at a time every 4 ms. That takes over 4
  // seconds, so 500 ms ends it midway.
  await expect(ask('长文', AbortSignal.timeout(500))).rejects.toThrow('timeout')
  // Polled, because the service notices the closed stream and stores the rest only after the
  // client has given up.
  await expect.poll(latestChat).toMatchObject({ message: '长文', analysis: expect.stringContaining('（回答中断）') })
}, 30_000)
