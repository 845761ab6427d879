import { readToken } from '@/renderer/research/foundation/requests/core'

/**
 * Asks the user about unsaved changes; false keeps the page. A failed or slow save keeps nobody from trading: the text stays
 * kept until it is opened again.
 */
type AskToLeave = (forTrading?: boolean) => Promise<boolean>

/** What can block leaving a page. The pages keep it up to date. */
export interface UnsavedWork {
  /** A library is creating a factor or strategy. */
  isCreating: boolean
  /** Set while there are unsaved changes. */
  workbench: AskToLeave | null
  library: AskToLeave | null
}

export const noUnsavedWork = (): UnsavedWork => ({ isCreating: false, workbench: null, library: null })

export async function mayLeaveResearchPage(
  work: UnsavedWork,
  isSignedIn: boolean,
  forTrading = false,
): Promise<boolean> {
  if (!isSignedIn || !readToken()) return true
  if (work.isCreating) return false
  if (work.workbench && !(await work.workbench(forTrading))) return false
  return !work.library || work.library(forTrading)
}
