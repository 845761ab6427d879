/** By conversation: the end of its last message that is on its way or waits, and whether that one went out. */
const lines = new Map<string, Promise<boolean>>()

export const isLineFree = (conversationId: string): boolean => !lines.has(conversationId)

/**
 * The messages of a conversation go out one after another, also while the user looks elsewhere. `send` learns whether the
 * one before went out, and returns whether its own did.
 */
export async function inTurn(conversationId: string, send: (isNext: boolean) => Promise<boolean>): Promise<void> {
  const sending = lines.get(conversationId)?.then(send) ?? send(true)
  const end = sending.catch(() => false)
  lines.set(conversationId, end)
  void end.then(() => {
    for (const [id, line] of lines) if (line === end) lines.delete(id)
  })
  await sending
}

/** A draft has become a session, where what waits behind its first message goes on. */
export function joinLines(draftId: string, sessionId: string): void {
  const line = lines.get(draftId)
  if (line) lines.set(sessionId, line)
}
