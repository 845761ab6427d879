/*
 * Takes a message from the composer, or one that is sent again, and delivers it in the order of
 * its conversation. `submit` checks whether sending is possible, gets the snapshot from `written`
 * or `checked`, and joins the line with `inTurn`. A message that has to wait is stored in the
 * composer meanwhile; its turn ends with it taken back, kept with a reason, or handed to
 * `deliver`. Because of the waits in between, the place is asked for again with `placeNow` before
 * it is used.
 */
import { until } from '@vueuse/core'
import { holdTexts, saveOpenTexts } from '@/renderer/research/foundation/open-texts'
import type { DeliveryMode } from '@/renderer/research/foundation/records/sessions'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import type { ComposerPlace, MessageSnapshot, SentAfter } from '../../drafts/composer-draft'
import { changeComposer, changeMessage, composerAt, placeNow } from '../../drafts/composer-store'
import { sentence } from '../../sentences'
import type { SubmitOptions } from '../contract'
import type { SessionCore } from '../core'
import { conversationShowing } from '../on-screen'
import { forgetFailures } from '../state'
import { idOf, leaveUnsentMessage } from './composer'
import { noteStop } from './abort-run'
import { deliver, showArrival, type Arrival } from './delivery'
import { newMessage, refusalOf, waitsForFirst } from './message-rules'
import type { ModelConfig } from './model-config'
import { readSentAfter } from './read-back'
import { inTurn, isLineFree } from './turns'
import { tellUnsent } from './unsent-notice'

/**
 * Pause between two looks at whether the shown conversation is still loading.
 */
const CHECK_MS = 200
/** For the first message of a new conversation. */
const BEFORE_ALL: SentAfter = { turn: 0, copies: 0 }

/** Undefined once the conversation holds it, or the user has taken it back. */
const findSnapshot = (place: ComposerPlace, { request_id }: MessageSnapshot) =>
  composerAt(placeNow(place)).snapshots.find((held) => held.request_id === request_id)

export type Sending = ReturnType<typeof createSending>

/** Takes a message out of the composer at once, and sends it when its turn comes. */
export function createSending(core: SessionCore, modelConfig: ModelConfig) {
  const { state, derived } = core

  async function submit(
    mode: DeliveryMode = 'queue',
    again: MessageSnapshot | null = null,
    options: SubmitOptions = {},
  ): Promise<void> {
    // While the conversation loads, a new message passes and waits further down, but one sent
    // again is refused at once. An error that is already set stays.
    if (derived.sessionUnavailable && (again || !state.loading)) {
      state.error ||= sentence('notLoaded')
      return
    }
    if (options.canSubmit?.() === false || !isComposerReady(options) || isHeldBack(mode)) return
    // A run at work has locked the texts, or is about to.
    const isAgentAtWork = derived.busy || derived.busyAction !== ''
    const saved = isAgentAtWork ? undefined : saveOpenTexts()
    const isReady = again !== null || !(state.loading || modelConfig.isSaving())
    // Both this line and `written` ask `isLineFree` before `inTurn` is called, since from then on
    // this message itself occupies the line. With no texts to save, everything ready and a free
    // line, `mustWait` is false and `deliver` is called before `inTurn` first yields.
    const mustWait = saved !== undefined || !isReady || !isLineFree(core.conversationId)
    const snapshot = again ? checked(again, mustWait) : written(mode, options, mustWait)
    const { composerPlace: place } = core
    if (!snapshot || !place) return
    forgetFailures(state)
    const delivery = {
      isNew: !again,
      mayHaveArrived: again?.status === 'uncertain',
      throwsUnauthorized: options.researchRepair,
    }
    // Login and stop are noted before the wait, so that a logout or a stop during it still holds
    // this message back.
    const login = loginSignal()
    const isStopped = noteStop(idOf(place))
    let delivered: Promise<Arrival | undefined> | undefined
    const turn = inTurn(idOf(place), async (isNext) => {
      let sent_after: SentAfter | undefined
      if (mustWait) {
        // Taken back means that the stored snapshot is gone or no longer has the status it was
        // given here.
        const isTakenBack = () => findSnapshot(place, snapshot)?.status !== snapshot.status
        // With no texts being saved, `saved` is undefined and the race ends at once. Otherwise
        // taking the message back ends the wait early.
        if (isNext) await Promise.race([saved, until(isTakenBack).toBe(true, { flush: 'pre' })])
        // One failure holds back all that wait behind it: if A returns false, B gets `isNext`
        // false, is kept as not sent and returns false, and so does C.
        const reason = isNext && !isStopped() ? await reasonToStay(place, login) : sentence('notSent')
        const here = placeNow(place)
        const isLeft = !reason && !conversationShowing(idOf(here))
        // A conversation that is no longer on the screen is read for the position of the message;
        // a draft without a session has no turns yet and gets `BEFORE_ALL`.
        if (isLeft) sent_after = here.sessionId ? await readSentAfter(snapshot.text, here.sessionId) : BEFORE_ALL
        // Asked only after the waits above, during which the user may have acted. Returning
        // `isNext` passes on the outcome of the message before, as if this one had not stood in
        // line.
        if (isTakenBack()) return isNext
        if (reason) {
          // A message sent again gets its former snapshot back, with its old status and error; a
          // new one becomes `failed`.
          changeMessage(here, snapshot, again ?? { status: 'failed', error: reason })
          tellUnsent(here, snapshot.text, reason, login)
          return false
        }
      }
      // A `sent_after` that the snapshot carries itself wins over the one read here, because it is
      // spread last.
      delivered = deliver(placeNow(place), { sent_after, ...snapshot }, delivery)
      // The next one does not wait for the response to a message that the conversation holds already.
      const isHeld = until(() => findSnapshot(place, snapshot) === undefined).toBe(true, { flush: 'pre' })
      // An arrival of undefined counts as not sent, so the next message stays as well.
      return Promise.race([isHeld, delivered.then((arrival) => arrival !== undefined)])
    })
    // Not before the message is known to be on its way: what is read of the conversation takes account of it.
    if (!options.researchRepair) core.page.showEnd()
    // The turn may end before the response is there, so `delivered` is awaited separately. It is
    // still undefined if the message was taken back or kept, and then nothing is shown.
    await holdTexts(turn)
    const arrival = await delivered
    if (arrival) await holdTexts(showArrival(arrival))
  }

  function isComposerReady({ researchRepair }: SubmitOptions): boolean {
    if (!core.userId || derived.operationBusy) return false
    // A repair in an open session goes out whatever its uploads do; otherwise one that is not
    // `ready` blocks, while an empty list passes.
    const ignoresUploads = researchRepair && state.session
    return Boolean(ignoresUploads) || state.uploadDrafts.every(({ status }) => status === 'ready')
  }

  const isHeldBack = (mode: DeliveryMode) =>
    derived.needsInputAnswer || (mode === 'steer' && (derived.blocked || derived.contextBlocked))

  /** A message that is sent again. */
  function checked(again: MessageSnapshot, mustWait: boolean): MessageSnapshot | undefined {
    const { composerPlace: place } = core
    // Stops a second click: if the first turned `failed` into `waiting`, the stored status no
    // longer matches the one passed in.
    if (!place || again.queue_id || findSnapshot(place, again)?.status !== again.status) return undefined
    if (state.composerSessionId === null && waitsForFirst(again, state.snapshots)) return undefined
    const { delivery_mode, target_run_id: target } = again
    // A steering message is bound to the run it was written for and is not redirected to a later
    // one.
    if (delivery_mode === 'steer' && (!target || target !== state.session?.active_run_id)) {
      state.error = sentence('steerTargetGone')
      return undefined
    }
    const { model_id, thinking_level } = state.config
    const snapshot = again.model_id ? again : { ...again, model_id, thinking_level: thinking_level ?? undefined }
    if (!mustWait) return snapshot
    // One that may have arrived cannot be taken back.
    const status = again.status === 'uncertain' ? 'sending' : 'waiting'
    const waiting: MessageSnapshot = { ...snapshot, status, error: undefined }
    changeMessage(place, again, waiting)
    return waiting
  }

  function written(mode: DeliveryMode, options: SubmitOptions, mustWait: boolean): MessageSnapshot | undefined {
    const text = (options.text ?? state.draft).trim()
    const config = options.sendConfig ?? state.config
    // Until a model is known, the text stays in the composer.
    if (text === '' || !config.model_id) return undefined
    const refusal = refusalOf(text, state, derived) ?? (modelConfig.hasFailed() && sentence('modelNotSaved'))
    if (refusal) {
      state.error = refusal
      return undefined
    }
    // A second message written while the first of a new draft is still in line is not a first one,
    // so the earlier snapshot stays and no further session is begun.
    const isFirst = state.composerSessionId === null && isLineFree(core.conversationId)
    if (isFirst && state.snapshots.length > 0) leaveUnsentMessage(core)
    const target = mode === 'steer' ? state.session?.active_run_id : undefined
    const snapshot: MessageSnapshot = {
      ...newMessage(text, config),
      delivery_mode: mode,
      ...(target && { target_run_id: target }),
      status: mustWait ? 'waiting' : 'sending',
    }
    if (isFirst) core.page.beginNewSession()
    // Draft and snapshots change in one step, so the text does not vanish in between.
    changeComposer(core.composerPlace, ({ draft, snapshots }) => ({
      draft: options.preserveDraft ? draft : '',
      snapshots: [...snapshots, snapshot],
    }))
    return snapshot
  }

  /** Why a waiting message does not go out when its turn has come. */
  async function reasonToStay(place: ComposerPlace, login: AbortSignal): Promise<string | undefined> {
    // Looked up at each use, as the user may move on during the waits. Off the screen, only the
    // model and login checks below apply.
    const shown = () => conversationShowing(idOf(placeNow(place)))?.core
    // One that is left while it loads holds nothing back.
    while (shown()?.state.loading) await new Promise((next) => setTimeout(next, CHECK_MS))
    if (!(await modelConfig.configSaved())) return sentence('modelNotSaved')
    // Checked after the model is saved, because the login may end during that wait.
    if (login.aborted) return sentence('notSent')
    if (shown()?.derived.sessionUnavailable) return sentence('notLoaded')
    return shown()?.derived.needsInputAnswer ? sentence('answerFirst') : undefined
  }

  return { submit }
}
