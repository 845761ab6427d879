import type { BlockStatus, TimelineBlock } from '@/renderer/research/foundation/records/conversation-run'
import { SCHEME, WORKSPACE_ROOT_PREFIX } from '../markdown/links/link-target'

/** A skill library file as the agent read it. It is not in the workspace, so only this text can be shown. */
export interface ToolPreview {
  id: string
  path: string
  content: string
  status: BlockStatus
  truncated: boolean
  error?: string
}

const SKILL_LIBRARY_ROOT = '/opt/yune/skills/'
const UNFIT_FOR_PATH = /[\u0000-\u001f\\]/

export const isSkillFilePath = (path: string): boolean =>
  path.startsWith(SKILL_LIBRARY_ROOT) &&
  !UNFIT_FOR_PATH.test(path) &&
  !path.split('/').some((segment) => segment === '.' || segment === '..')

export function skillReadPreview(runId: string, block: TimelineBlock): ToolPreview | undefined {
  const { kind, name, id, status, detail } = block
  if (kind !== 'tool' || name !== 'read' || !detail?.path || !isSkillFilePath(detail.path)) return undefined
  const { path, output, truncated, error } = detail
  return { id: `${runId}:${id}`, path, content: output ?? '', status, truncated: Boolean(truncated), error }
}

/** Unlike a markdown file link, a tool's path may hold "." and empty segments. */
export function toolStepWorkspacePath(path: string | undefined): string | undefined {
  if (!path || UNFIT_FOR_PATH.test(path) || SCHEME.test(path)) return undefined
  const relative = path.startsWith(WORKSPACE_ROOT_PREFIX) ? path.slice(WORKSPACE_ROOT_PREFIX.length) : path
  return relative === '' || relative.startsWith('/') || relative.split('/').includes('..') ? undefined : relative
}
