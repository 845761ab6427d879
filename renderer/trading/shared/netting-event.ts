/** A window event: the cockpit has supplemented or ignored a difference, so the account's netting has changed. */
export const NETTING_SUMMARY_CHANGED = 'velko:netting-summary-changed'

export type NettingSummaryChanged = CustomEvent<{ realAccountId?: number }>

export function announceNettingChange(realAccountId?: number): void {
  window.dispatchEvent(new CustomEvent(NETTING_SUMMARY_CHANGED, { detail: { realAccountId } }))
}
