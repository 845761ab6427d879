import { Breach } from '../refusal'

/**
 * One rule for every write: its request id stands for exactly one request. Sent again unchanged, it gets the first
 * response and changes nothing; a refused request has changed nothing, so its id is free again.
 */
export class RequestLog {
  private readonly requests = new Map<string, { content: string; response?: unknown }>()

  /** Work that `isFinal` calls unfinished goes on when its request is repeated. */
  async once(
    id: string,
    content: string,
    work: () => unknown,
    isFinal: (response: unknown) => boolean,
  ): Promise<unknown> {
    const request = this.requests.get(id) ?? { content }
    if (request.content !== content) {
      throw new Breach('request_id already used with different text', 'REQUEST_ID_CONFLICT', 409)
    }
    if (request.response !== undefined) return request.response
    const response = structuredClone(await work())
    this.requests.set(id, isFinal(response) ? { content, response } : request)
    return response
  }
}
