/*
 * Keeps the workbench state in step with one conversation from two sources: run events, which
 * handleRunEvent merges as they come, and the stored resources, which readResources loads when the
 * session or user changes or loadResources is called. Such a change first aborts the running read
 * and resets the projector and the state. Whether the workbench opens depends on the stored
 * layout, on the runs the user has dismissed and on what is still under way.
 */
import { watch } from 'vue'
import type { ConversationRunEvent } from '@/renderer/research/conversation-engine/runs/event'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { isRecord } from '@/renderer/utils/values'
import type { ResourceUpdate } from '@/renderer/research/foundation/records/resources'
import {
  createResourceProjector,
  isResource,
  mergeResourceUpdates,
  taskFiles,
  toResourceUpdate,
} from '@/renderer/research/workspace/feed/resource-feed'
import { nextExecutingState } from '@/renderer/research/workspace/feed/run-activity'
import { wasWorkbenchOpen } from '@/renderer/research/workspace/layout/stored-layouts'
import { useLatest } from '@/renderer/utils/use-latest'
import type { WorkbenchState } from '../workbench-state'

export interface WorkbenchFeedOptions {
  userId(): string | number | undefined
  conversation: Pick<ConversationSession, 'session'>
  workbench: WorkbenchState
  /**
   * The session watch does not await it, so a failed read has to be dealt with in here.
   */
  attemptRead(read: () => Promise<unknown>): Promise<void>
}

const isUnderWay = ({ phase }: { phase?: string }) => phase === 'generating' || phase === 'proposed'
const pathOf = ({ path, ref }: ResourceUpdate) => path ?? ref.id
/** Parameter files accompany a result; they are not worth opening the workbench for. */
const isJsonFile = (update: ResourceUpdate) => update.ref.kind === 'file' && /\.json$/i.test(pathOf(update))

/** Collects what the open conversation's runs produce, and decides when the workbench opens by itself. */
export function createWorkbenchFeed({ userId, conversation, workbench, attemptRead }: WorkbenchFeedOptions) {
  const projector = createResourceProjector()
  const latest = useLatest()
  // Three answers matter: true opens, false keeps closed, and no answer leaves the choice to
  // readResources.
  const wasOpen = (sessionId: string) => wasWorkbenchOpen(String(userId() ?? ''), sessionId)

  function handleRunEvent(event: ConversationRunEvent, place: { sessionId: string; runId: string }): void {
    if (place.sessionId !== conversation.session?.id) return
    workbench.executingState = nextExecutingState(workbench.executingState, event, place)

    const isTask = event.type === 'task_update'
    const updates = projector.project(event, place)
    if (updates.length > 0) workbench.updates = mergeResourceUpdates(workbench.updates, updates, isTask)
    // `every` is true for an empty list, so an event without updates does not open the workbench;
    // neither does a task update.
    if (!isTask && !workbench.dismissedRuns.includes(place.runId) && !updates.every(isJsonFile)) workbench.show()

    const changed = updates
      .filter(({ ref, phase }) => ref.kind === 'file' && (phase === 'written' || phase === 'failed'))
      .map(pathOf)
    const { task, paths } = event
    if (isTask && isRecord(task)) {
      // Replaces the task of the same `run_id` and puts the new one last.
      workbench.tasks = [...workbench.tasks.filter(({ run_id }) => run_id !== task.run_id), task]
      changed.push(...taskFiles(task).map(({ path }) => path))
    }
    if (event.type === 'workspace_changed') {
      workbench.view?.invalidateWorkspace(Array.isArray(paths) ? paths.filter((path) => typeof path === 'string') : [])
    }
    // A set, because a task can list a file that is already in `changed`.
    if (changed.length > 0) workbench.view?.invalidateWorkspace([...new Set(changed)])
  }

  const loadResources = () => attemptRead(readResources)

  async function readResources(): Promise<void> {
    const sessionId = conversation.session?.id
    if (!sessionId) return
    const stored = await latest((signal) => sessionsApi.sessionResources(sessionId, signal))
    // An answer for another path revision is dropped whole, tasks included.
    if (!stored || stored.path_revision !== conversation.session?.path_revision) return
    const resources = stored.resources.filter(isResource)
    const listed = resources.map((resource) => ({
      ...toResourceUpdate(resource, isUnderWay(resource) ? resource.phase : 'saved'),
      ref: resource,
    }))
    workbench.tasks = stored.tasks
    // What is not live may be from before the user went to another area of the client.
    const earlier = workbench.updates.filter((update) => !update.live)
    // Stored entries are merged over earlier ones, and live ones over both, since their events may
    // have come in while the read was running.
    const live = workbench.updates.filter((update) => update.live)
    workbench.updates = mergeResourceUpdates(mergeResourceUpdates(earlier, listed), live)
    // For example, a stored 'proposed' file opens the workbench when no layout is known, but not
    // when the layout was saved as closed.
    if (workbench.closedSessionId !== sessionId && (wasOpen(sessionId) ?? resources.some(isUnderWay))) workbench.show()
  }

  // Synchronous, so that the new conversation's first events are not wiped out.
  watch(
    [userId, () => conversation.session?.id],
    ([, sessionId]) => {
      // Aborted first, so that the old session's answer does not fill the state that `close`
      // empties. `close` leaves `dismissedRuns` alone.
      latest.abort()
      projector.clear()
      workbench.close()
      if (!sessionId) return
      const isOpen = wasOpen(sessionId)
      if (isOpen) workbench.show()
      else if (isOpen === false) workbench.dismissRun(conversation.session?.active_run_id)
      void loadResources()
    },
    { flush: 'sync' },
  )

  return { handleRunEvent, loadResources }
}
