/*
 * Streams a scripted chat reply as server-sent events, paced by a pause after each. The strategy
 * comes from the backend first, `replyTo` makes the events from it and the message, and a
 * `PassThrough` carries them to the client. A finished result is posted to the backend before the
 * stream ends, so a client that sees the end can find the exchange in the history. Replies that
 * hang share a set with `/simulator/reply`, which writes further events to them.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { PassThrough } from 'node:stream'
import type { FastifyInstance } from 'fastify'
import { drawChart } from '../research/samples/chart-image'
import { createService } from '../service'
import { CHART_PATH, replyTo, type StrategyContext } from './scripts'

const PAUSE_MS = 35

type ChatRoute = { Body: { workflow_live_trading_id?: string; chat_message?: string } }

/** The local agent service. It streams scripted replies and stores finished exchanges in the trading backend. */
export async function createAgentService(backendPort: number): Promise<FastifyInstance> {
  const service = await createService()
  service.get('/health', async () => ({ code: 0, message: 'ok' }))

  service.get(CHART_PATH, async (_request, reply) => {
    const spread = Array.from({ length: 60 }, (_, day) => Math.sin(day / 6) + Math.cos(day / 2.3) / 3)
    return reply.type('image/png').send(drawChart([spread, spread.map(() => 0)]))
  })

  const hanging = new Set<PassThrough>()
  /** Goes on with the replies that hang. */
  service.post<{ Body: { events: object[]; pauseMs?: number } }>('/simulator/reply', async ({ body }) => {
    for (const event of body.events) {
      // The set is read anew for each event, so a stream that begins to hang during a pause gets
      // the events that are left.
      for (const stream of hanging) stream.write(frameOf(event))
      await sleep(body.pauseMs ?? PAUSE_MS)
    }
    return { code: 0 }
  })

  service.post<ChatRoute>('/api/workflow-live-trading/chat-stream', async ({ body }, reply) => {
    const { workflow_live_trading_id: id, chat_message: message } = body
    if (!id || !message?.trim()) return reply.code(400).send({ message: '缺少实盘标识或消息内容' })
    // A refusal by HTTP status has to come before the stream, which is sent with status 200.
    if (message.includes('拒绝')) return reply.code(503).send({ message: '智能体正忙，请稍后再试' })
    const agentUrl = `http://127.0.0.1:${backendPort}/internal/agents/${encodeURIComponent(id)}`
    // `fetch` rejects only when no response arrives. An error status passes this point and is told
    // by the missing `data` below.
    const response = await fetch(agentUrl).catch(() => undefined)
    if (!response) return reply.code(502).send({ message: '无法连接本地交易服务' })
    const strategy = (await response.json()) as { message: string; data: StrategyContext | null }
    if (!strategy.data) return reply.code(404).send({ message: strategy.message })

    const { events, result, ending, pauseMs = PAUSE_MS } = replyTo(message, strategy.data)
    // A cut connection closes the stream, too.
    const stream = new PassThrough()
    // Handed over before anything is written, so that the client gets each event as it comes and
    // not all at the end.
    void reply.type('text/event-stream; charset=utf-8').send(stream)
    let sentCount = 0
    /** A cancelled exchange is kept as far as it got. */
    const storeUnfinished = () => {
      const { analysis = '' } = result ?? {}
      // An estimate by the share of events sent, steps included: with 50 of 200 events and 300
      // characters, the first 75 are kept. Without a result only the mark of the interruption
      // remains.
      const written = analysis.slice(0, (analysis.length * sentCount) / events.length)
      return storeExchange(agentUrl, { message, analysis: `${written}（回答中断）`, decisions: [] })
    }
    for (const event of events) {
      if (stream.destroyed) return void (await storeUnfinished())
      stream.write(frameOf(event))
      sentCount++
      await sleep(pauseMs)
    }
    if (ending === 'hang') {
      hanging.add(stream)
      return void stream.once('close', () => {
        hanging.delete(stream)
        void storeUnfinished()
      })
    }
    // A reply without a result counts as stored. If storing fails, the connection is cut, so that
    // the client does not take the reply for one that the history has.
    const stored = !result || (await storeExchange(agentUrl, { message, ...result }))
    if (ending === 'drop' || !stored) stream.destroy()
    else stream.end()
  })
  return service
}

/**
 * The empty line ends an event. Strings go out unescaped, so they must not contain line breaks.
 */
const frameOf = (event: object | string) => `data: ${typeof event === 'string' ? event : JSON.stringify(event)}\n\n`

function storeExchange(agentUrl: string, exchange: object): Promise<boolean> {
  const request = { method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify(exchange) }
  // Resolves to false on a lost connection as on an error status, so the call that nobody awaits
  // leaves no unhandled rejection.
  return fetch(`${agentUrl}/chats`, request).then(
    (response) => response.ok,
    () => false,
  )
}
