/*
 * Asks the service how the recorded copy request stands and sends the copy again only while that
 * answer is still open. The outcome goes to the status line and the target path is then
 * invalidated, whereas anything thrown on the way, an abort included, ends in `failWork`.
 */
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { workspaceOperationMessage } from '@/renderer/research/foundation/errors/workspace-errors'
import type { WorkspaceEntry } from '@/renderer/research/foundation/records/workspace'
import { nameOf } from '../paths'
import type { StatusLine } from '../status-line'
import { sendOperation } from './send-operation'

/** Continues an interrupted copy under the request id that it was started with. */
export async function resumeIncompleteCopy(
  { operation_request_id: request_id, operation_status, source_path, target_path }: WorkspaceEntry,
  {
    status,
    signal,
    invalidateWorkspace,
  }: { status: StatusLine; signal: AbortSignal; invalidateWorkspace(paths: string[]): void },
): Promise<void> {
  if (!request_id || !source_path || !target_path || operation_status === 'conflict') {
    return status.show('复制来源已变化，请删除未完成目标后重新复制。', 'error')
  }
  try {
    let result = await workspaceApi.operationStatus(request_id)
    // The status call gets no signal, so an answer that arrives after an abort is dropped here.
    signal.throwIfAborted()
    if (['pending', 'unknown', 'incomplete'].includes(result.status)) {
      result = await sendOperation({ action: 'copy', path: source_path, target_path, request_id }, signal)
      signal.throwIfAborted()
    }
    // Checked before the status is read, so another request's success is never reported as this
    // copy's.
    if (result.request_id !== request_id) throw new Error('文件操作返回了不同的请求编号。')
    if (result.status === 'completed') status.show('复制已完成。', 'success')
    else {
      const text = workspaceOperationMessage(result, '复制仍未完成，可从原请求继续恢复。')
      status.show(text, 'error')
      status.notifyAbsent(nameOf(target_path), text)
    }
    // Unfinished results get here too.
    invalidateWorkspace([target_path])
  } catch (error) {
    status.failWork(nameOf(target_path), error)
  }
}
