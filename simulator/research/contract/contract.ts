/*
 * Puts a checked shape in front of every route and turns errors into answers that the client can
 * read. The tables of all areas are merged into one, and a hook attaches the matching shape to
 * each route as it is registered and wraps its handler. The wrapper sends requests with an id
 * through a `RequestLog`, so that a repeat does not do the work twice. Errors from validation and
 * from handlers meet in one error handler, which decides whether they count as breaches.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Edition } from '../editions'
import { Breach, Refusal } from '../refusal'
import { accountRequests } from './account'
import { assetRequests } from './assets'
import { conversationRequests } from './conversations'
import { marketRequests } from './market'
import { RequestLog } from './request-log'
import { EMPTY, type RequestShapes } from './shapes'
import { workspaceRequests } from './workspace'

interface Writing {
  request_id?: string
  client_request_id?: string
  confirmation_token?: string
}

interface FailedCheck extends Error {
  validation?: { instancePath: string; message?: string; params: { additionalProperty?: string } }[]
  validationContext?: string
}

/** Only an operation on workspace files can stay unfinished. */
const isFinal = (url: string) => (response: unknown) =>
  !url.endsWith('/workspace/operations') || (response as { status: string }).status === 'completed'

/**
 * Uses only the first failed check and joins where it failed, what was expected and the name of an
 * unknown field. An extra field `extra` in a body gives "body must NOT have additional properties
 * extra".
 */
function reasonOf({ message, validation, validationContext }: FailedCheck): string {
  const [failed] = validation ?? []
  if (!failed) return message
  return [`${validationContext}${failed.instancePath}`, failed.message, failed.params.additionalProperty]
    .filter(Boolean)
    .join(' ')
}

/**
 * Accepts only requests that the service knows, with exactly the fields that it knows. Every other one is refused with
 * the reason and noted in `breaches`: it is a fault of the client. Call this before the routes are registered.
 */
export function enforceContract(
  api: FastifyInstance,
  edition: Edition,
  userIdOf: (request: FastifyRequest) => number,
  breaches: string[],
): void {
  const { markets } = edition.capabilities
  const shapes: RequestShapes = {
    ...conversationRequests,
    ...workspaceRequests,
    ...assetRequests(markets),
    ...accountRequests(edition),
    ...marketRequests(markets),
  }
  const log = new RequestLog()

  api.addHook('onRoute', (route) => {
    // A HEAD route that accompanies a GET route shares its entry in the table.
    const method = route.method === 'HEAD' ? 'GET' : String(route.method)
    const shape = shapes[`${method} ${route.routePath}`]
    // Thrown while routes are being registered, so a route without an entry stops the start
    // instead of going unchecked.
    if (!shape) throw new Error(`The contract lacks ${method} ${route.routePath}`)
    // A route that declares no body accepts only null, so a body sent to it by mistake is refused.
    const { query = EMPTY, body = { type: 'null' } } = shape
    route.schema = { querystring: query, ...(method !== 'GET' && { body }) }

    const { handler } = route
    route.handler = async function (request, reply) {
      const work = () => handler.call(this, request, reply)
      // The token is left out of the comparison: a request repeated with a confirmation must count
      // as the same request, or its id would conflict.
      const { confirmation_token: _, ...body } = (request.body ?? {}) as Writing
      const id = body.request_id ?? body.client_request_id
      // Without an id there is nothing to recognise a repeat by, so the work is done each time.
      if (!id) return work()
      const content = `${method} ${request.url} ${JSON.stringify(body)}`
      // The user is part of the key, so two users may send the same id without a conflict.
      return log.once(`${userIdOf(request)} ${id}`, content, work, isFinal(route.url))
    }
  })

  const note = ({ method, url }: FastifyRequest, reason: string) => breaches.push(`${method} ${url}: ${reason}`)

  api.setNotFoundHandler((request, reply) => {
    note(request, 'no such route')
    return reply.code(404).send({ error_code: 'not_found' })
  })
  api.setErrorHandler<FailedCheck>((error, request, reply) => {
    // A failed validation becomes a breach; other errors keep their class, which decides what
    // follows.
    const refusal = error.validation ? new Breach(reasonOf(error)) : error
    const isExpected = refusal instanceof Refusal && !(refusal instanceof Breach)
    // An ordinary refusal is part of normal use and is not noted. Unexpected errors are noted with
    // their stack.
    if (!isExpected) note(request, refusal instanceof Breach ? refusal.detail! : String(error.stack))
    // Anything that is not a refusal is thrown on, as it has no code or detail to show the client.
    if (!(refusal instanceof Refusal)) throw error
    return reply.code(refusal.statusCode).send({ error_code: refusal.error_code, detail: refusal.detail })
  })
}
