import { randomInt } from 'node:crypto'
import { pipeline, Transform, type Readable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { BACKEND_HEALTH_PATH } from '@/common/ports'

/** How a service starts; `npm start -- --slow` sets it. */
export const startsSlow = () => process.env.CORVANE_SLOW === '1'

const BURST_MS = [1000, 5000] as const
/** Each request waits twice, before it is carried out and before its response: 1 to 5 s in all. */
const HALF_WAY_MS = [500, 2500] as const

/** `POST /simulator/slow` with `{"on":true}`: every response takes 1 to 5 s from then on, and streams come in bursts. */
export function addSlowness(service: FastifyInstance): void {
  let isSlow = startsSlow()

  service.post('/simulator/slow', async (request) => {
    isSlow = (request.body as { on: boolean }).on
    return { code: 0 }
  })

  // The client waits for a backend that is just starting with requests of under a second.
  const isDelayed = ({ method, url }: FastifyRequest) =>
    isSlow && method !== 'OPTIONS' && !url.startsWith('/simulator/') && url !== BACKEND_HEALTH_PATH

  service.addHook('onRequest', async (request) => {
    if (isDelayed(request)) await sleep(randomInt(...HALF_WAY_MS))
  })
  service.addHook('onSend', async (request, reply, payload) => {
    if (!isDelayed(request)) return payload
    await sleep(randomInt(...HALF_WAY_MS))
    const isEventStream = String(reply.getHeader('content-type')).startsWith('text/event-stream')
    return isEventStream ? pipeline(payload as Readable, inBursts(), () => undefined) : payload
  })
}

function inBursts(): Transform {
  const send = burstsOf((chunks: Buffer[]) => stream.push(Buffer.concat(chunks)))
  const stream = new Transform({
    transform(chunk: Buffer, _encoding, done) {
      send(chunk)
      done()
    },
    flush: (done) => void send.rest().then(() => done()),
  })
  return stream
}

/** Hands on at once what comes after a pause, and holds back what follows for 1 to 5 s at a time. */
export function burstsOf<Item>(handOn: (items: Item[]) => void) {
  let held: Item[] = []
  let sending: Promise<void> | undefined
  const sendAll = async () => {
    while (held.length > 0) {
      const items = held
      held = []
      handOn(items)
      await sleep(randomInt(...BURST_MS))
    }
    sending = undefined
  }
  const send = (item: Item) => {
    held.push(item)
    sending ??= sendAll()
  }
  return Object.assign(send, { rest: async () => sending })
}
