/*
 * Plays the effects of tools as sequences of beats: file writes, saved assets and started jobs.
 * The generators do their real work between yields, so a file is written or an asset committed
 * only when the consumer asks for the next beat. Whoever plays them must therefore run them to the
 * end and in order.
 */
import { randomBytes } from 'node:crypto'
import { nameOf } from '../workspace/paths'
import { contentOf } from '../workspace/workspace'
import type { Resource, ResourceUpdate } from './runs/run-events'
import type { Beat, RunContext } from './script'

export interface AssetSave {
  /** A new asset is shown as a draft until it is saved. */
  draft?: { kind: 'factor' | 'strategy'; title: string; market: string; code: string }
  commit(): Resource
}

export type JobStart = () => { resource: Resource; ended: Promise<unknown> }

interface ToolUse {
  tool_call_id: string
  duration_ms: number
  context: RunContext
}

/**
 * The match stops before the slash that follows the second level below artifacts, so a file lying
 * directly in a day's directory belongs to no task.
 */
const TASK_DIRECTORY = /^artifacts\/\d{4}-\d\d-\d\d\/[^/]+(?=\/)/

const update = (resource: Resource, { tool_call_id }: ToolUse, state: Omit<ResourceUpdate, 'resource'>): Beat => ({
  body: { type: 'resource_update', resource, tool_call_id, ...state },
})

/**
 * New text is first shown half generated, while a change to existing text goes straight to the
 * proposal with its diff. An empty old text still counts as existing. The waits add up to the
 * tool's duration: 900 ms are split into 300 and 600.
 */
function* propose(resource: Resource, use: ToolUse, newText: string, oldText?: string): Generator<Beat> {
  const after = use.duration_ms / 3
  const diff = oldText === undefined ? undefined : { oldText, newText }
  if (!diff) yield update(resource, use, { phase: 'generating', content: newText.slice(0, newText.length / 2) })
  yield { ...update(resource, use, { phase: 'proposed', content: newText, diff }), after }
  yield { after: after * 2 }
}

export function* writeFile(file: { path: string; content: string }, fails: boolean, use: ToolUse): Generator<Beat> {
  const { path, content } = file
  const { workspace } = use.context
  const resource = { kind: 'file', id: path, workspace_id: 'personal', path, title: nameOf(path) }
  // The old text is read before the write below; afterwards the diff would compare the new text
  // with itself.
  yield* propose(resource, use, content, workspace.textOf(path))
  // Returning here leaves the workspace untouched and reports no task file.
  if (fails) return yield update(resource, use, { phase: 'failed', error: '写入失败：磁盘空间不足' })
  workspace.write(path, content)
  yield update(resource, use, { phase: 'written', content, etag: workspace.etagOf(path) })
  yield* reportTask(path, use.context)
}

export function* writeSideFiles(files: Record<string, string | Buffer | null>, context: RunContext): Generator<Beat> {
  for (const [path, data] of Object.entries(files)) {
    if (data === null) context.workspace.remove(path)
    else context.workspace.write(path, contentOf(data))
  }
  // One event names all paths, removed ones included, after the last change is made.
  yield { body: { type: 'workspace_changed', paths: Object.keys(files) } }
}

function* reportTask(written: string, { runId, taskFiles }: RunContext): Generator<Beat> {
  const task_dir = TASK_DIRECTORY.exec(written)?.[0]
  if (!task_dir) return
  // The set is shared through the run's context, so each update lists the task files written so
  // far, and a path written twice appears once.
  taskFiles.add(written)
  const files = [...taskFiles].map((path) => ({ path, title: nameOf(path), task_dir }))
  const versions = { task_protocol_version: 2, artifact_reuse_version: 1 }
  yield { body: { type: 'task_update', task: { run_id: runId, task_run_id: runId, task_dir, files, ...versions } } }
}

export function* saveAsset(save: AssetSave, use: ToolUse): Generator<Beat> {
  const draft_id = save.draft && randomBytes(16).toString('hex')
  if (save.draft) {
    const { kind, title, market, code } = save.draft
    const fields = { workspace_id: 'personal', draft_id, title, market, code_type: 'python' }
    yield* propose({ kind: `${kind}_draft`, id: draft_id!, ...fields }, use, code)
  } else yield { after: use.duration_ms }
  const drafts = draft_id && { draft_id, saved_draft_ids: [draft_id] }
  // The commit happens only now, after the proposal or the wait, and the draft id is sent along so
  // that the saved asset can be matched to its draft.
  yield update({ ...save.commit(), ...drafts }, use, { phase: 'saved' })
}

export function* startJob(start: JobStart, use: ToolUse): Generator<Beat> {
  const { resource, ended } = start()
  yield update(resource, use, { phase: 'saved' })
  // A beat without a body, which holds the tool open until the job's promise settles.
  yield { until: ended }
}
