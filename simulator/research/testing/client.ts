import type { FastifyInstance } from 'fastify'
import { afterAll, beforeAll } from 'vitest'
import { createSiteService } from '../../site/service'
import { DEMO_LOGIN, md5Hex, Users } from '../../users'

export type Json = Record<string, any> // eslint-disable-line @typescript-eslint/no-explicit-any

/** Always the same request id for the same name. */
export const requestId = (name: string): string =>
  md5Hex(name).replace(/^(.{8})(.{4})(.{4})(.{4})/, (_, ...groups) => `${groups.slice(0, 4).join('-')}-`)

/** The fields of a new message, without its text. */
export const message = () => ({
  request_id: crypto.randomUUID(),
  delivery_mode: 'queue',
  model_id: 'research-standard',
})

/** Starts the site for the tests of a file, and calls one edition's research service as the demo user. */
export function researchClient(edition: 'corvane' | 'zwk' = 'corvane') {
  const users = new Users()
  const authorization = users.token(users.find(DEMO_LOGIN.countryCode, DEMO_LOGIN.phone)!)
  let site: FastifyInstance
  let base: string

  const send = (method: string, path: string, body?: object) => {
    const isBinary = body instanceof Uint8Array
    const headers = { authorization, 'Content-Type': isBinary ? 'application/octet-stream' : 'application/json' }
    return fetch(`${base}/${path}`, { method, headers, body: isBinary ? body : JSON.stringify(body) })
  }
  /** The response body, with the HTTP status as `http`. */
  const call = async (method: string, path: string, body?: object): Promise<Json> => {
    const response = await send(method, path, body)
    const text = await response.text()
    return { http: response.status, ...(text && JSON.parse(text)) }
  }
  const get = (path: string) => call('GET', path)
  const control = (name: string, body: object) => call('POST', `../../../simulator/research/${edition}/${name}`, body)

  /** Asks in a new conversation and waits for the answer. */
  async function ask(text: string, more: object = {}) {
    const question = { text, ...message(), ...more }
    const { session, submission } = await call('POST', 'sessions/start', question)
    const stream = await (await send('GET', `runs/${submission.run_id}/events?after=0`)).text()
    const events = [...stream.matchAll(/^data: (.*)$/gm)].map(([, data]) => JSON.parse(data) as Json)
    const at = `sessions/${session.id}`
    const answer = (await get(`${at}/turns?limit=20`)).turns[0].messages.at(-1).content as string
    return { at, runId: submission.run_id as string, events, answer }
  }

  beforeAll(async () => {
    site = await createSiteService(users)
    const origin = await site.listen({ host: '127.0.0.1', port: 0 })
    base = `${origin}/${edition === 'zwk' ? 'zwkApi' : 'velkoApi'}/yune/api`
    await control('chat', { speed: 1000 })
    await control('lab', { stepMs: 0 })
  })
  afterAll(() => site.close())
  return { send, call, get, control, ask }
}
