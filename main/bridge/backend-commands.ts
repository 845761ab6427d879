import { request } from 'node:http'
import { text } from 'node:stream/consumers'
import type { BackendCommand, BackendReply } from '@/common/bridge'
import { portOpens } from '../backend/port-access'
import type { Host } from '../host'
import type { BridgeHandlers } from './handlers'

const METHODS = ['POST', 'PUT', 'DELETE']

/**
 * Sends the pages' commands to the local backend, each exactly once. A page must not do it itself: when a reused
 * connection breaks before the response, the browser engine sends a POST again, and the backend books it twice.
 */
export function backendCommandHandlers(host: Host) {
  const { settings, state } = host
  const origin = `http://127.0.0.1:${settings.ports.backend}`

  async function deliver(command: BackendCommand): Promise<BackendReply> {
    if (!(await portOpens(host))) return 'unsent'
    const reply = await send(command)
    if (reply !== 'unsent') return reply
    // A backend that is ending has left its port: the command is for the next one.
    state.backendListeners = undefined
    return (await portOpens(host)) ? send(command) : 'unsent'
  }

  return {
    'send-backend-command'(_caller, command) {
      const { method, url } = command
      if (!METHODS.includes(method) || !URL.canParse(url) || new URL(url).origin !== origin) {
        throw new Error('仅允许向本地服务发送操作')
      }
      return underWay(state, deliver(command))
    },
  } satisfies BridgeHandlers
}

/** The backend is not stopped before the command has ended. */
export function underWay<Reply>({ commandsUnderWay }: Host['state'], command: Promise<Reply>): Promise<Reply> {
  commandsUnderWay.add(command)
  return command.finally(() => commandsUnderWay.delete(command))
}

function send({ method, url, headers, body = '' }: BackendCommand): Promise<BackendReply> {
  const length = { 'Content-Length': Buffer.byteLength(body) }
  return new Promise((resolve) => {
    // Without an agent, each command gets a connection of its own.
    const sent = request(url, { method, headers: { ...headers, ...length }, agent: false })
    sent.on('error', ({ code }: NodeJS.ErrnoException) => resolve(code === 'ECONNREFUSED' ? 'unsent' : 'lost'))
    sent.on('response', (response) => {
      const { statusCode: status = 0, headers: received } = response
      const flat = Object.fromEntries(Object.entries(received).map(([name, value]) => [name, String(value)]))
      text(response).then(
        (content) => resolve({ status, headers: flat, body: content }),
        () => resolve('lost'),
      )
    })
    sent.end(body)
  })
}
