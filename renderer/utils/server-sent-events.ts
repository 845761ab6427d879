export interface ServerSentEvent {
  event: string
  id: string | null
  data: string
}

/**
 * Reads an event stream and yields the complete events of each chunk as one batch, so that a long backlog renders once.
 * Leaving the loop early cancels the body. An event that the end of the body cuts off counts, unless `dropsUnfinished`.
 */
export async function* readServerSentEvents(
  body: ReadableStream<Uint8Array>,
  signal?: AbortSignal,
  { dropsUnfinished = false } = {},
): AsyncGenerator<ServerSentEvent[], void, undefined> {
  const reader = body.getReader()
  const decoder = new TextDecoder()
  const lines = new LineSplitter()
  const block = new Block()
  try {
    for (;;) {
      signal?.throwIfAborted()
      const { done, value } = await reader.read()
      const complete = done ? lines.end(decoder.decode()) : lines.push(decoder.decode(value, { stream: true }))
      if (done && !dropsUnfinished) complete.push('')
      const events = complete.map((line) => block.take(line)).filter((event) => event !== undefined)
      if (events.length > 0) yield events
      if (done) return
    }
  } finally {
    // Reading is over anyway; a body that cannot be cancelled has already ended.
    reader.cancel().catch(() => {})
  }
}

/** Lines end at LF, CR or CR LF, regardless of chunk boundaries. */
class LineSplitter {
  private unfinished = ''
  /** The last chunk ended in CR, so a leading LF belongs to it. */
  private heldReturn = false

  push(piece: string): string[] {
    if (piece === '') return []
    const text = (this.heldReturn ? '\r' : '') + piece
    this.heldReturn = text.endsWith('\r')
    const lines = (this.heldReturn ? text.slice(0, -1) : text).split(/\r\n|\r|\n/)
    lines[0] = this.unfinished + lines[0]
    this.unfinished = lines.pop() ?? ''
    return lines
  }

  end(piece: string): string[] {
    const lines = this.push(piece)
    return this.heldReturn || this.unfinished !== '' ? [...lines, this.unfinished] : lines
  }
}

class Block {
  private event = ''
  private id: string | null = null
  private data: string[] = []

  /** Returns the event when an empty line completes it. */
  take(line: string): ServerSentEvent | undefined {
    if (line === '') return this.finish()
    const colon = line.indexOf(':')
    // A colon at the start marks a comment.
    if (colon === 0) return undefined
    const field = colon < 0 ? line : line.slice(0, colon)
    const value = colon < 0 ? '' : line.slice(colon + 1).replace(/^ /, '')
    if (field === 'event') this.event = value
    else if (field === 'id' && !value.includes('\0')) this.id = value
    else if (field === 'data') this.data.push(value)
    return undefined
  }

  private finish(): ServerSentEvent | undefined {
    const { event, id, data } = this
    this.event = ''
    this.id = null
    this.data = []
    return data.length > 0 ? { event: event || 'message', id, data: data.join('\n') } : undefined
  }
}
