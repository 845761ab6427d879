import type { ApiEnvelope } from '@/common/envelope'
import { isEnvelope } from '@/renderer/shell/envelope'
import { isHttpRequestError } from '@/renderer/shell/http'
import { isRecord } from '@/renderer/utils/values'
import { numberOf, recordOf, textOf, unwrapItems } from './fields'

/** A response with a failure code. Like an HTTP error, it carries the body in `response.data`. */
class RefusedRequest extends Error {
  readonly response: { data: ApiEnvelope }

  constructor(envelope: ApiEnvelope, fallback: string) {
    super(textOf(envelope.message) || fallback)
    this.response = { data: envelope }
  }
}

/** The envelope's code as a number. */
export const codeOf = (envelope: ApiEnvelope) => numberOf(envelope.code) ?? NaN

/** The code with which the backend has refused a request. */
export const refusalCodeOf = (error: unknown) => numberOf(recordOf(responseBodyOf(error)).code)

/** Returns the envelope when its code is one of `codes`, and throws otherwise, also for a body that is no envelope. */
export function assertEnvelopeOk<Envelope extends ApiEnvelope>(
  envelope: Envelope,
  fallback: string,
  codes: readonly number[] = [0],
): Envelope {
  if (!isEnvelope(envelope)) throw new Error(fallback)
  if (!codes.includes(codeOf(envelope))) throw new RefusedRequest(envelope, fallback)
  return envelope
}

/** For API clients: normalises the `data` of a response, so that pages never see a malformed list or record. */
export async function readData<Data>(
  request: Promise<ApiEnvelope>,
  read: (data: unknown) => Data,
): Promise<ApiEnvelope<Data>> {
  const body = await request
  // Anything else is left for `assertEnvelopeOk` to reject with the caller's text.
  return isEnvelope(body) ? { ...body, data: read(body.data) } : body
}

const BRIDGE_PREFIX = /^Error invoking remote method '[^']*': (Error: )?/

/** The message to show for a failure: the backend's, else that of an `Error` we threw on purpose, else the fallback. */
export function describeRequestError(error: unknown, fallback: string): string {
  const backendMessage = textOf(recordOf(responseBodyOf(error)).message)
  if (backendMessage) return backendMessage
  if (isHttpRequestError(error)) {
    return error.response ? fallback : `${fallback.replace(/[!！]$/, '')}：本地服务没有响应`
  }
  if (!(error instanceof Error)) return textOf(recordOf(error).message) || fallback
  const message = error.message.replace(BRIDGE_PREFIX, '')
  if (error.name === 'Error' && !/^\w+Error: /.test(message)) return message || fallback
  // A TypeError or the like, here or in the main process, is a bug: its text belongs in the log.
  console.error(fallback, error)
  return fallback
}

/** Joins the messages in the named lists of a refusal; without any, the same as `describeRequestError`. */
function joinMessages(error: unknown, lists: readonly string[], fallback: string): string {
  const body = recordOf(responseBodyOf(error) ?? error)
  const holder = isRecord(body.data) ? body.data : body
  const messages = lists.flatMap((name) => unwrapItems(holder[name])).map(({ message }) => textOf(message))
  return messages.filter(Boolean).join('；') || describeRequestError(error, fallback)
}

export const joinCheckMessages = (error: unknown, fallback: string) => joinMessages(error, ['checks'], fallback)

export const joinPrecheckMessages = (error: unknown, fallback: string) =>
  joinMessages(error, ['blockers', 'warnings', 'checks'], fallback)

const responseBodyOf = (error: unknown) => recordOf(recordOf(error).response).data
