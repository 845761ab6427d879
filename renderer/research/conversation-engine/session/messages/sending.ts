import { until } from '@vueuse/core'
import { watch } from 'vue'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { MessageSnapshot } from '../../drafts/composer-draft'
import type { DeliveryMode } from '@/renderer/research/foundation/records/sessions'
import { readDraftLink } from '../../drafts/composer-store'
import { collectReferences } from '../../references/message-references'
import type { SubmitOptions } from '../contract'
import type { Runs } from '../../runs/logical-turns'
import { timeOf } from '../../runs/values'
import type { SessionCore } from '../core'
import { leaveUnsentMessage } from './composer'
import { deliver } from './delivery'
import { refusalOf } from './message-rules'
import type { ModelConfig } from './model-config'
import { sentAfter } from './read-back'
import { sentence } from '../../sentences'

export type Sending = ReturnType<typeof createSending>

/** Validates and assembles a message before it is sent. */
export function createSending(core: SessionCore, modelConfig: ModelConfig) {
  const { state, derived } = core
  let draftEdits = 0
  watch(
    () => state.draft,
    () => {
      draftEdits++
    },
    { flush: 'sync' },
  )

  async function submit(
    mode: DeliveryMode = 'queue',
    again: MessageSnapshot | null = null,
    options: SubmitOptions = {},
  ): Promise<void> {
    if (!again && mustWait() && !(await isItsTurn(options))) return
    if (derived.sessionUnavailable) {
      state.error ||= sentence('notLoaded')
      return
    }
    if (options.canSubmit?.() === false || !isComposerReady(options) || isHeldBack(mode) || again?.queue_id) return
    if (again?.delivery_mode === 'steer' && !isTargetActive(again)) {
      state.error = sentence('steerTargetGone')
      return
    }
    if (!again && !(await isConfigReady(mode, options))) return

    const text = again?.text ?? (options.text ?? state.draft).trim()
    const { model_id } = again ?? options.sendConfig ?? state.config
    if (text === '' || !model_id || core.derived.busyAction === 'send') return
    const refusal = refusalOf(text, state, derived)
    if (refusal) {
      state.error = refusal
      return
    }
    // The time is that of this attempt: the run is placed and its duration counted by it.
    const snapshot: MessageSnapshot = again
      ? { ...again, status: 'sending', error: undefined, created_at: timeAfter(state.runs) }
      : newSnapshot(text, mode, options)
    const { preserveDraft, researchRepair: throwsUnauthorized } = options
    if (!again && !state.composerSessionId && state.snapshots.length > 0) leaveUnsentMessage(core)
    const mayHaveArrived = again?.status === 'uncertain'
    await deliver(core, snapshot, { isNew: !again, mayHaveArrived, preserveDraft, throwsUnauthorized })
  }

  const mustWait = () => state.loading || derived.busyAction === 'send'

  /**
   * A message waits for its conversation to load and follows the one that is on its way, unless that fails or the text is
   * changed meanwhile.
   */
  async function isItsTurn({ text }: SubmitOptions): Promise<boolean> {
    const { conversationId, userId } = core
    const edits = draftEdits
    const failed = derived.failedSnapshots.length
    await until(mustWait).toBe(false)
    // The conversation may have been loaded again, or the draft may have become one.
    const isHere = [conversationId, readDraftLink(userId, conversationId)].includes(core.conversationId)
    if (core.isOver || !isHere) return false
    return derived.failedSnapshots.length <= failed && (text !== undefined || edits === draftEdits)
  }

  function isComposerReady({ researchRepair }: SubmitOptions): boolean {
    if (!core.userId || derived.operationBusy) return false
    const ignoresUploads = researchRepair && state.session
    return Boolean(ignoresUploads) || state.uploadDrafts.every(({ status }) => status === 'ready')
  }

  const isHeldBack = (mode: DeliveryMode) =>
    derived.needsInputAnswer || (mode === 'steer' && (derived.blocked || derived.contextBlocked))

  const isTargetActive = ({ target_run_id: target }: MessageSnapshot) =>
    target !== undefined && target === state.session?.active_run_id

  /** Never send while the model is still being saved, or if the text changed during the wait. */
  async function isConfigReady(mode: DeliveryMode, { text, canSubmit }: SubmitOptions): Promise<boolean> {
    const isCurrent = core.capture()
    const edits = draftEdits
    const isSaved = await modelConfig.configSaved()
    const isOver = !isCurrent() || core.derived.busyAction === 'send'
    if (canSubmit?.() === false || isHeldBack(mode) || isOver) return false
    if (!isSaved) {
      state.error = sentence('modelNotSaved')
      return false
    }
    if (text === undefined && edits !== draftEdits) {
      state.error = sentence('draftChanged')
      return false
    }
    return true
  }

  function newSnapshot(
    text: string,
    mode: DeliveryMode,
    { sendConfig = state.config }: SubmitOptions,
  ): MessageSnapshot {
    const { model_id, thinking_level } = sendConfig
    const { workspaceReferences, assetReferences } = collectReferences(text)
    const target = mode === 'steer' ? state.session?.active_run_id : undefined
    return {
      request_id: randomUuid(),
      text,
      model_id,
      ...(thinking_level && { thinking_level }),
      workspace_references: workspaceReferences,
      asset_references: assetReferences,
      delivery_mode: mode,
      ...(target && { target_run_id: target }),
      sent_after: sentAfter(text, state),
      status: 'sending',
      created_at: timeAfter(state.runs),
    }
  }

  return { submit }
}

/** Now, but after everything that has run, even if this computer's clock is behind the service's. */
function timeAfter(runs: Runs): string {
  const times = [...runs.values()].flatMap((run) => [timeOf(run.created_at) ?? 0, timeOf(run.finished_at) ?? 0])
  return new Date(Math.max(Date.now(), ...times.map((time) => time + 1))).toISOString()
}
