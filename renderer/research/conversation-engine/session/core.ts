import { ApiError } from '@/renderer/research/foundation/errors/api-error'
import { sessionErrorMessage } from '@/renderer/research/foundation/errors/session-errors'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { readToken } from '@/renderer/research/foundation/requests/core'
import type { ResearchSession } from '@/renderer/research/foundation/records/sessions'
import { notePress } from '@/renderer/utils/note-press'
import type { ComposerPlace } from '../drafts/composer-draft'
import type { ConversationPage } from './contract'
import { createState, deriveState, type DerivedState, type SessionState } from './state'
import { TurnHistoryWindow } from './history/turn-window'
import { sentence } from '../sentences'

/** State and lifecycle of one controller, shared by its modules. */
export class SessionCore {
  readonly state: SessionState = createState(() => this.composerPlace)
  readonly derived: DerivedState = deriveState(this.state)
  readonly turnWindow = new TurnHistoryWindow(100)
  /** Counts the local changes of the inputs, so that an earlier refresh does not overwrite them. */
  inputChanges = 0

  private generation = 0
  private token = readToken()
  private isDisposed = false
  private readonly resetters: (() => void)[] = []
  private readonly clearers: (() => void)[] = []
  /** Returns false once the user has done something since the conversation opened. */
  isUntouched = this.captureWaiting()

  constructor(readonly page: ConversationPage) {}

  /** The session that the composer belongs to, or the draft of a new one. */
  get conversationId(): string {
    return this.state.composerSessionId ?? this.state.draftId
  }

  get userId(): string | null {
    const id = this.page.user.value?.id
    return id === undefined || id === null || id === '' ? null : String(id)
  }

  /** Null until the user is known. */
  get composerPlace(): ComposerPlace | null {
    const { userId } = this
    const { composerSessionId: sessionId, draftId } = this.state
    return userId === null ? null : { userId, sessionId, draftId: sessionId === null ? draftId : null }
  }

  /** Registers a callback that clears per-conversation state. */
  onReset(forget: () => void): void {
    this.resetters.push(forget)
  }

  /** Registers a callback that clears per-account state. */
  onClear(forget: () => void): void {
    this.clearers.push(forget)
  }

  /** Switches conversation: pending responses for the previous one become stale. */
  reset(): void {
    this.generation++
    this.isUntouched = this.captureWaiting()
    for (const forget of this.resetters) forget()
  }

  forgetAccount(): void {
    this.token = readToken()
    for (const forget of this.clearers) forget()
  }

  dispose(): void {
    this.isDisposed = true
    this.reset()
  }

  /** Check after every await that the response still belongs to the open conversation. */
  capture(): () => boolean {
    const { generation } = this
    return () => !this.isDisposed && generation === this.generation && readToken() === this.token
  }

  /** The same, and also that this session is still the open one. */
  captureSession(): () => boolean {
    const isCurrent = this.capture()
    const id = this.state.session?.id
    return () => isCurrent() && this.state.session?.id === id
  }

  /** The same, and also that the user has done nothing else meanwhile: what has come late may then take the screen. */
  captureWaiting(): () => boolean {
    const isCurrent = this.capture()
    const hasActed = notePress()
    return () => isCurrent() && !hasActed()
  }

  get isTokenCurrent(): boolean {
    return readToken() === this.token
  }

  get isOver(): boolean {
    return this.isDisposed
  }
}

export function errorText(error: unknown): string {
  if (error instanceof ApiError) return sessionErrorMessage(error)
  return resolveErrorMessage(error, sentence('notCompleted'))
}

/** The service definitely rejected the request; after any other failure it may have accepted it. */
export const isRefused = (error: unknown): boolean =>
  error instanceof ApiError && error.status > 0 && error.status < 500 && error.status !== 408

/** The service's session, keeping the local activity if that is newer. */
export function withNewerActivity(session: ResearchSession, held: ResearchSession | null | undefined): ResearchSession {
  const isHeldNewer = (held?.activity?.revision ?? 0) > (session.activity?.revision ?? 0)
  return held?.id === session.id && isHeldNewer ? { ...session, activity: held.activity } : session
}
