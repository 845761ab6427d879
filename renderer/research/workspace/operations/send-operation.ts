/*
 * Sends one operation and falls back to polling by request id when the call ends in a timeout
 * status.
 */
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { normalizeWorkspaceError } from '@/renderer/research/foundation/errors/workspace-errors'
import type { WorkspaceOperation, WorkspaceOperationResult } from '@/renderer/research/foundation/records/workspace'
import { abortableDelay } from '@/renderer/research/foundation/requests/core'

const STATUS_POLL_MS = 3000

/** A large copy outlasts its request. Its status is then followed until it is no longer pending. */
export async function sendOperation(
  request: WorkspaceOperation,
  signal: AbortSignal,
): Promise<WorkspaceOperationResult> {
  try {
    return await workspaceApi.operate(request)
  } catch (failure) {
    const { status } = normalizeWorkspaceError(failure)
    // After 408 or 504 the outcome is open, so the loop asks for it instead of sending again.
    if (status !== 408 && status !== 504) throw failure
  }
  for (;;) {
    signal.throwIfAborted()
    const result = await workspaceApi.operationStatus(request.request_id)
    // Failed or unknown results are returned too, so callers must check the status.
    if (result.status !== 'pending') return result
    await abortableDelay(STATUS_POLL_MS, signal)
  }
}
