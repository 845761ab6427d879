import type { ApiEnvelope } from '@/common/envelope'
import { isHttpRequestError } from '@/renderer/shell/http'

type Fields = Record<string, unknown>

/** An answered request that the backend refused: it carries its answer like a failed request does. */
class RefusedRequest extends Error {
  readonly response: { data: ApiEnvelope }

  constructor(answer: ApiEnvelope, fallback: string) {
    super(answer.message || fallback)
    this.response = { data: answer }
  }
}

/** The local backend's answer when its code says success. */
export function assertEnvelopeOk<Answer extends ApiEnvelope>(answer: Answer, fallback: string): Answer {
  if (Number(answer.code) !== 0) throw new RefusedRequest(answer, fallback)
  return answer
}

/** The list inside an answer's data, which is the list itself or holds it under one of these names. */
export function unwrapItems<Item = Fields>(data: unknown): Item[] {
  if (Array.isArray(data)) return data
  const { items, records, list, realAccounts } = fieldsOf(data)
  return ([items, records, list, realAccounts].find(Array.isArray) as Item[] | undefined) ?? []
}

/** The sentence of a failed request: the backend's own, else the error's, else ours. */
export function describeRequestError(error: unknown, fallback: string): string {
  const answer = fieldsOf(fieldsOf(fieldsOf(error).response).data)
  if (answer.message) return String(answer.message)
  if (!isHttpRequestError(error)) return String(fieldsOf(error).message || fallback)
  // The transport does not know what failed for the user.
  return error.response ? fallback : `${fallback.replace(/[!！]$/, '')}：本地服务没有响应`
}

/** All reasons that a refusal lists under these names, else its sentence. */
export function joinReasons(error: unknown, lists: readonly string[], fallback: string): string {
  const answer = fieldsOf(fieldsOf(fieldsOf(error).response).data ?? error)
  const holder = typeof answer.data === 'object' && answer.data ? fieldsOf(answer.data) : answer
  const reasons = lists.flatMap((name) => unwrapItems(holder[name])).map((entry) => fieldsOf(entry).message)
  return reasons.filter(Boolean).join('；') || describeRequestError(error, fallback)
}

export const joinCheckMessages = (error: unknown, fallback: string) => joinReasons(error, ['checks'], fallback)

function fieldsOf(value: unknown): Fields {
  return typeof value === 'object' && value ? (value as Fields) : {}
}
