/*
 * Turns the fields of the reconcile form into the payload that records an order's final outcome.
 * The numbers must fit both the order and the chosen status, otherwise there is no payload.
 */
import type { LiveCliReconcileRequest, LiveCliUnverifiedOrder } from '@/common/live-cli'

type Decision = Extract<LiveCliReconcileRequest, { action: 'resolve' }>
/**
 * The account, the action and the request id are not part of the form; the caller has to add them.
 */
export type ReconcilePayload = Omit<Decision, 'realAccountId' | 'action' | 'clientRequestId'>

/** The initial values of the form. */
export const emptyFields = () => ({ finalStatus: '', filledQuantity: '', evidence: '', isConfirmed: false })

/** The payload to save; undefined until the fields describe a valid outcome of the order. */
export function payloadOf(
  { cli_order_id: cliOrderId, revision, quantity, filled_quantity }: LiveCliUnverifiedOrder,
  fields: ReturnType<typeof emptyFields>,
): ReconcilePayload | undefined {
  const finalStatus = fields.finalStatus as Decision['finalStatus']
  const evidence = fields.evidence.trim()
  // An empty field must not become 0, which `Number('')` would return and which is a valid count
  // for a rejected order.
  const filledQuantity = fields.filledQuantity.trim() ? Number(fields.filledQuantity) : NaN
  // The filled count may not fall below what is already recorded. If a quantity of the order is
  // not a number, the comparisons fail and nothing can be saved.
  const isPossible =
    Number.isInteger(filledQuantity) &&
    filledQuantity >= Number(filled_quantity) &&
    filledQuantity <= Number(quantity) &&
    (finalStatus !== 'FILLED' || filledQuantity === Number(quantity)) &&
    (finalStatus !== 'REJECTED' || filledQuantity === 0) &&
    (finalStatus !== 'CANCELLED' || filledQuantity < Number(quantity))
  if (!fields.isConfirmed || !finalStatus || !isPossible || evidence.length < 10) return undefined
  return { cliOrderId, revision, finalStatus, filledQuantity, evidence, confirmed: true }
}
