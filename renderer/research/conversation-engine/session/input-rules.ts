import type { UserInputRequest } from '@/renderer/research/foundation/records/sessions'

const IN_DELIVERY = ['rpc_sent', 'resuming', 'uncertain']

/** The answer has reached the service, but not yet the agent. A state of a newer service must not hold it there. */
export const isOnItsWay = ({ status, delivery_state }: UserInputRequest): boolean =>
  status === 'answered' && (!delivery_state || IN_DELIVERY.includes(delivery_state))

/** An answered question stays open until the answer is delivered or has failed. */
export const isOpenInput = (request: UserInputRequest): boolean => request.status === 'pending' || isOnItsWay(request)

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
