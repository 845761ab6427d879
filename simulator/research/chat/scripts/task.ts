import type { Translate } from '../../language'
import type { Origin } from '../../library'
import type { UserData } from '../../user-data'
import { nameOf, WORKSPACE_ROOT } from '../../workspace/paths'
import type { ToolCall } from '../script'

/** What a script knows of the question that it answers. */
export interface Task {
  /** Without its references. */
  text: string
  subject: string
  t: Translate
  /** The workspace paths and assets that the question refers to. */
  paths: string[]
  assets: { kind: string; id: string }[]
  user: UserData
  /** The folder for the output of a task of that name. */
  folder(name: string): string
  /** The chat run in progress; absent for history, which starts no jobs. */
  origin?: () => Origin
}

const fileDetail = (path: string) => ({ kind: 'file' as const, path: `${WORKSPACE_ROOT}/${path}` })

export const read = (path: string, output = ''): ToolCall => ({
  name: 'read',
  detail: fileDetail(path),
  output,
  ms: 300,
})

export const write = (path: string, content: string, name: 'write' | 'edit' = 'write'): ToolCall => ({
  name,
  detail: fileDetail(path),
  write: { path, content },
})

export const bash = (command: string, output: string, more: Partial<ToolCall> = {}): ToolCall => ({
  name: 'bash',
  detail: { kind: 'command', command, exitCode: more.failed ? 1 : 0 },
  output,
  ms: 1300,
  ...more,
})

export const readSkill = ({ user }: Task, name: string): ToolCall => ({
  name: 'read',
  detail: { kind: 'file', path: `/opt/yune/skills/${name}/SKILL.md` },
  output: user.workspace.textOf(`Skills/YuneSkills/${name}/SKILL.md`),
  ms: 300,
})

/** One of the service's own tools. */
export const serviceTool = (name: string, more: Partial<ToolCall>): ToolCall => ({
  name,
  detail: { kind: 'generic' },
  ...more,
})

const label = (text: string) => text.replace(/[[\]\\]/g, '\\$&')
export const fileUrl = (path: string) =>
  encodeURI(path).replace(/[()#?]/g, (mark) => `%${mark.charCodeAt(0).toString(16)}`)
export const fileLink = (path: string) => `[${label(nameOf(path))}](${fileUrl(path)})`
export const assetLink = (kind: string, id: string, title: string) =>
  `[${label(title)}](yune://${kind.replace('_', '-')}/${id})`
