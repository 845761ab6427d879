import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { ChannelControl } from './account/channels'
import type { AgentInstructions } from './chat/agent-control'
import type { Scenario } from './chat/scripts'
import type { UserData, UserDataStore } from './user-data'
import type { ForcedOutcome } from './workspace/operations'
import { validPath } from './workspace/paths'
import { addAwkwardFiles } from './samples/files'
import type { UploadFault, Uploads } from './workspace/uploads'

interface ChatControl extends AgentInstructions {
  /** Adds finished conversations at once; the response lists their ids. */
  conversations?: { title: string; rounds: (Partial<Scenario> & { text: string })[] }[]
}

/** What a body leaves out stays as it is. */
interface WorkspaceControl {
  /** Changes files behind the client's back; null deletes. */
  files?: Record<string, string | null>
  awkwardFiles?: boolean
  /** Texts that come with every directory. */
  warnings?: string[]
  operations?: ForcedOutcome[]
  uploads?: UploadFault[]
  uploadLimits?: Partial<Uploads['limits']>
  uploadBytesPerSecond?: number
  /** Fields laid over the sandbox status; an empty object ends that. */
  sandbox?: object
}

interface AccountControl extends ChannelControl {
  /** Delivery states of the next deliveries, one each. */
  deliveries?: string[]
  /** Changes the prompt of every schedule, as an edit from elsewhere would. */
  touchSchedules?: boolean
}

function controlChat({ conversations, agentControl }: UserData, control: ChatControl) {
  agentControl.apply(control)
  return { session_ids: control.conversations?.map(({ title, rounds }) => conversations.addFinished(title, rounds).id) }
}

function controlWorkspace({ workspace, operations, uploads, sandbox }: UserData, control: WorkspaceControl): void {
  for (const [path, content] of Object.entries(control.files ?? {})) {
    if (content === null) workspace.remove(validPath(path))
    else workspace.write(validPath(path), content)
  }
  if (control.awkwardFiles) addAwkwardFiles(workspace)
  workspace.warnings = control.warnings ?? workspace.warnings
  operations.forced = control.operations ?? operations.forced
  uploads.faults = control.uploads ?? uploads.faults
  uploads.bytesPerSecond = control.uploadBytesPerSecond ?? uploads.bytesPerSecond
  Object.assign(uploads.limits, control.uploadLimits)
  sandbox.override = control.sandbox ?? sandbox.override
}

function controlAccount({ channels, occurrences, schedules }: UserData, control: AccountControl): void {
  channels.control(control)
  occurrences.forcedDeliveries = control.deliveries ?? occurrences.forcedDeliveries
  if (control.touchSchedules) {
    for (const schedule of schedules.all)
      Object.assign(schedule, { prompt: `${schedule.prompt}。`, version: schedule.version + 1 })
  }
}

/** `POST <base>/{chat,workspace,account,reset}`: what a test needs to reach states that are rare in real use. */
export function registerControls(
  site: FastifyInstance,
  base: string,
  store: UserDataStore,
  userIdOf: (request: FastifyRequest) => number,
): void {
  const route = <Body>(name: string, apply: (userId: number, body: Body) => object | void) =>
    site.post(`${base}/${name}`, async (request) => ({
      code: 0,
      ...apply(userIdOf(request), (request.body ?? {}) as Body),
    }))

  route<ChatControl>('chat', (userId, body) => controlChat(store.of(userId), body))
  route<WorkspaceControl>('workspace', (userId, body) => controlWorkspace(store.of(userId), body))
  route<AccountControl>('account', (userId, body) => controlAccount(store.of(userId), body))
  route<{ empty?: boolean }>('reset', (userId, body) => store.reset(userId, body))
}
