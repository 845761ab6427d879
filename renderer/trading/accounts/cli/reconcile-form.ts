import type { LiveCliReconcileRequest, LiveCliReconciliationItem } from '@/common/live-cli'

type Decision = Extract<LiveCliReconcileRequest, { action: 'resolve' }>
export type ReconcilePayload = Omit<Decision, 'realAccountId' | 'action' | 'clientRequestId'>

/** As the form's fields give them. */
export const emptyFields = () => ({ finalStatus: '', filledQuantity: '', evidence: '', isConfirmed: false })

/** What is saved, once the fields tell a possible outcome of the order. */
export function payloadOf(
  { cli_order_id: cliOrderId, revision, quantity, filled_quantity }: LiveCliReconciliationItem,
  fields: ReturnType<typeof emptyFields>,
): ReconcilePayload | undefined {
  const finalStatus = fields.finalStatus as Decision['finalStatus']
  const evidence = fields.evidence.trim()
  const filledQuantity = fields.filledQuantity.trim() ? Number(fields.filledQuantity) : NaN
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
