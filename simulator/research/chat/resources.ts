/*
 * Replays the events of a conversation's runs, turn by turn, into two maps in which the last entry
 * for a key wins: resources by their id, tasks by the id of their run. Files that are gone from
 * the workspace are filtered out of both. Nothing is kept between calls, so the result follows the
 * events and the workspace as they are now.
 */
import type { Workspace } from '../workspace/workspace'
import type { Conversation } from './conversation'

/** The latest state of everything that a conversation's runs produced and that still exists. */
export function resourcesOf(conversation: Conversation, workspace: Workspace) {
  const resources = new Map<string, object>()
  const tasks = new Map<string, object>()
  // Something without a path has no file that could be gone, so it passes.
  const exists = ({ path }: { path?: string }) => path === undefined || workspace.typeOf(path) === 'file'
  for (const run of conversation.turns.flatMap(({ runs }) => runs)) {
    for (const event of run.events) {
      if (event.type === 'task_update') tasks.set(run.id, { ...event.task, files: event.task.files.filter(exists) })
      if (event.type !== 'resource_update') continue
      const { resource, phase, content, diff } = event
      const isStored = (phase === 'written' || phase === 'saved') && exists(resource)
      const isProposal = (phase === 'generating' || phase === 'proposed') && !run.isOver
      const source = { source_session_id: conversation.id, source_run_id: run.id }
      // A resource that came out of a draft takes its place, so the entry under the draft's id has
      // to go.
      if (resource.draft_id) resources.delete(resource.draft_id)
      // While a run goes on, an event that is neither stored nor a proposal removes the entry.
      // Once it is over such an event is skipped, so a proposal left open does not hide a version
      // saved earlier.
      if (isStored) resources.set(resource.id, { ...resource, ...source, phase })
      else if (isProposal) resources.set(resource.id, { ...resource, ...source, phase, content, diff })
      else if (!run.isOver) resources.delete(resource.id)
    }
  }
  const path_revision = String(conversation.pathRevision)
  return { path_revision, resources: [...resources.values()], tasks: [...tasks.values()] }
}
