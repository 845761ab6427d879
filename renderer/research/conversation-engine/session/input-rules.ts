import type { UserInputRequest } from '@/renderer/research/foundation/records/sessions'

/** An answered question stays open until the answer is delivered or has failed. */
export const isOpenInput = ({ status, delivery_state }: UserInputRequest): boolean =>
  status === 'pending' || (status === 'answered' && delivery_state !== 'consumed' && delivery_state !== 'failed')

/** Picks the newer of two records of a question; on a tie, the one that is no longer pending. */
export function newerInput(held: UserInputRequest | undefined, incoming: UserInputRequest): UserInputRequest {
  if (!held) return incoming
  const isPast = held.version === incoming.version && held.status !== 'pending' && incoming.status === 'pending'
  return held.version > incoming.version || isPast ? held : incoming
}

export function mergeInput(inputs: readonly UserInputRequest[], incoming: UserInputRequest): UserInputRequest[] {
  const isHeld = inputs.some(({ id }) => id === incoming.id)
  return isHeld
    ? inputs.map((held) => (held.id === incoming.id ? newerInput(held, incoming) : held))
    : [...inputs, incoming]
}
