/** By conversation: the end of what its next message waits for, and whether the message before it went out. */
const lines = new Map<string, Promise<boolean>>()

export const isLineFree = (conversationId: string): boolean => !lines.has(conversationId)

/**
 * The messages of a conversation go out one after another, also while the user looks elsewhere. `send` learns whether the
 * one before went out, and returns whether its own did.
 */
export async function inTurn(conversationId: string, send: (isNext: boolean) => Promise<boolean>): Promise<void> {
  const sending = lines.get(conversationId)?.then(send) ?? send(true)
  follow(conversationId, sending)
  await sending
}

/** What is written after a stop waits for its end, too. The stop itself waits for nothing. */
export function holdLine(conversationId: string, ending: Promise<unknown>): void {
  const before = lines.get(conversationId) ?? Promise.resolve(true)
  follow(
    conversationId,
    ending.then(() => before),
  )
}

function follow(conversationId: string, sending: Promise<boolean>): void {
  const end = sending.catch(() => false)
  lines.set(conversationId, end)
  void end.then(() => {
    for (const [id, line] of lines) if (line === end) lines.delete(id)
  })
}

/** A draft has become a session, where what waits behind its first message goes on. */
export function joinLines(draftId: string, sessionId: string): void {
  const line = lines.get(draftId)
  if (line) lines.set(sessionId, line)
}
