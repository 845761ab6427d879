import { nextTick, shallowReactive, type ShallowRef } from 'vue'
import { STORAGE_KEYS } from '@/common/storage-keys'
import { effectiveThinkingLevel } from '@/renderer/research/foundation/thinking-levels'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import { clearUserMessageIntents } from '@/renderer/research/conversation-engine/drafts/message-intents'
import { restoreUnsentMessages } from '@/renderer/research/conversation-engine/drafts/composer-store'
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { UnauthorizedError } from '@/renderer/research/foundation/errors/api-error'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { useI18n } from '@/renderer/research/foundation/i18n'
import {
  loadCapabilities,
  syncServerLocale,
  useLocaleAccount,
} from '@/renderer/research/foundation/locale/locale-state'
import { apiMessage } from '@/renderer/research/foundation/messages/lookups'
import { isRecord } from '@/renderer/utils/values'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { ModelInfo, ResearchUser, UserConfig } from '@/renderer/research/foundation/records/user'
import { researchApiBase } from '@/renderer/research/foundation/requests/api-url'
import { abortableDelay, invalidResponseError, readToken } from '@/renderer/research/foundation/requests/core'
import { withAuthTimeout } from '@/renderer/research/foundation/requests/deadline'
import { draftUrl } from '@/renderer/research/foundation/urls/research-url'
import { endLogin } from '@/renderer/shell/auth/login-signal'
import type { VisibilityPoller } from '@/renderer/utils/visibility-poller'
import { startActivityPoller } from '../conversation/activity-poller'
import { draftIdOf, pageOf, readPromptLaunch, sessionIdOf, type PromptLaunch } from '../navigation/research-paths'
import type { ResearchRoute } from '../navigation/research-route'
import { resetRouteHandoff } from '../route-handoff'

/** Once everything else is there, a list of conversations that hangs holds up the start no longer. */
const LIST_PATIENCE_MS = 3000

export interface StartUpOptions {
  user: ShallowRef<ResearchUser | null>
  conversation: ConversationSession
  route: ResearchRoute
  replaceRoute(path: string): Promise<unknown>
  /** Clears the pages' per-user state. */
  forgetPages(): void
  /** Binds the route handoff to the current login. */
  renewHandoff(): void
}

/** Loads the user, models and sessions and opens a conversation or draft; resets it all when the login changes. */
export function createStartUp(options: StartUpOptions) {
  const { user, conversation, route, replaceRoute, forgetPages, renewHandoff } = options
  const { t } = useI18n()
  const { activateAccount, clearAccount, hydrateLocale } = useLocaleAccount()
  const state = shallowReactive({ isReady: false, failure: '' })
  let generation = 0
  let requests = new AbortController()
  let activities: VisibilityPoller | undefined

  /** Cancels any running start-up silently. */
  function stop(): void {
    generation++
    requests.abort()
    activities?.dispose()
  }

  /** Returns a check for whether this start-up is still the current one. */
  function begin(): () => boolean {
    generation++
    const own = generation
    const token = readToken()
    const base = researchApiBase()
    requests.abort()
    requests = new AbortController()
    return () => own === generation && readToken() === token && researchApiBase() === base
  }

  /** `isResuming`: the pages show restored state, which is kept unless the user has changed. */
  async function runStartUp(isResuming = false): Promise<void> {
    const isStartUpCurrent = begin()
    const { signal } = requests
    const { fullPath } = route.value
    const { config: shownConfig } = conversation
    const launch = isResuming ? null : readPromptLaunch(fullPath)
    if (!isResuming) state.isReady = false
    state.failure = ''
    let launched: Launched | undefined

    /** Ends a stale start-up by throwing; the error is never shown. */
    const step = async <Value>(work: Promise<Value>): Promise<Value> => {
      const value = await work
      if (!isStartUpCurrent()) throw new Error('Superseded by a newer start-up')
      return value
    }

    try {
      if (!readToken()) {
        await step(loadCapabilities())
        throw new UnauthorizedError()
      }
      // These reads need only the login, so none waits for another.
      const settings = Promise.all([sessionsApi.models(signal), withAuthTimeout(sessionsApi.userConfig, signal)])
      // Its failure is told where it is awaited.
      settings.catch(() => {})
      // The list that is shown already may belong to another user, until that is known.
      const list = isResuming ? undefined : conversation.loadSessions()
      const me = withAuthTimeout((child) => sessionsApi.me(child), signal)
      const [{ user: found }] = await step(Promise.all([me, loadCapabilities()]))
      if (!isRecord(found) || found.id == null) throw invalidResponseError()
      if (isResuming && String(found.id) !== String(user.value?.id)) {
        isResuming = false
        resetRouteHandoff()
        renewHandoff()
        endWork()
        clearPages()
        state.isReady = false
      }
      const [{ models, default_model_id }, config] = await step(settings)
      await step(activateUser(found, config))
      conversation.models = models
      // Keep a model that the user chose in the meantime.
      if (!isResuming || conversation.config === shownConfig) {
        conversation.config = withOfferedModel(config, models, default_model_id)
      }
      await step(Promise.race([list ?? conversation.loadSessions(), abortableDelay(LIST_PATIENCE_MS, signal)]))
      if (!isResuming) launched = await step(chooseConversation(route.value.fullPath === fullPath ? launch : null))
    } catch (error) {
      if (!isStartUpCurrent()) return
      if (error instanceof UnauthorizedError) return refuseLogin()
      if (isResuming) conversation.error = t(...KEPT)
      else state.failure = resolveErrorMessage(error, apiMessage('invalid_response'))
    }
    if (!state.failure) followActivities(isStartUpCurrent)
    state.isReady = true
    if (launched) await send(launched, isStartUpCurrent)
  }

  function followActivities(isStartUpCurrent: () => boolean): void {
    const id = user.value?.id
    activities?.dispose()
    activities = startActivityPoller(conversation, () => isStartUpCurrent() && user.value?.id === id)
  }

  async function activateUser(found: ResearchUser, { locale }: UserConfig): Promise<void> {
    const id = String(found.id)
    user.value = found
    activateAccount(id)
    hydrateLocale(id, locale)
    await syncServerLocale(id)
    await restoreUnsentMessages(id)
  }

  async function chooseConversation(launch: PromptLaunch | null): Promise<Launched | undefined> {
    if (launch) {
      const draftId = randomUuid()
      await conversation.newSession(draftId)
      conversation.draft = launch.text
      await replaceRoute(draftUrl(launch.path, draftId))
      return { draftId, text: launch.text }
    }
    const draftId = draftIdOf(route.value)
    const isOnChat = pageOf(route.value.path) === 'chat'
    const sessionId = sessionIdOf(route.value) || (!draftId && !isOnChat && conversation.sessions[0]?.id)
    if (sessionId) {
      // The page shows its own loading and error states.
      void conversation.open(sessionId)
    } else if (draftId) {
      conversation.draftId = draftId
      await conversation.restoreDraft()
    } else {
      await conversation.newSession()
    }
  }

  /** Sends the prompt as the first message, unless the user has navigated away or edited it. */
  async function send({ draftId, text }: Launched, isStartUpCurrent: () => boolean): Promise<void> {
    const canSubmit = () =>
      isStartUpCurrent() &&
      route.value.path === '/chat' &&
      draftIdOf(route.value) === draftId &&
      conversation.draftId === draftId &&
      conversation.draft === text &&
      !conversation.composerSessionId
    await nextTick()
    if (canSubmit()) await conversation.submit('queue', null, { canSubmit })
  }

  function clearPages(): void {
    conversation.clear()
    forgetPages()
  }

  /** Ends what the user has started, and drops the edits that the service did not get. */
  function endWork(): void {
    endLogin()
    if (user.value) clearUserMessageIntents(String(user.value.id))
  }

  function leaveAccount(): void {
    stop()
    clearPages()
    user.value = null
    clearAccount()
  }

  /**
   * The research service has refused the login. Live trading may go on without it, also when nobody is there, so only the
   * user ends the login. What was started or not yet sent stays.
   */
  function refuseLogin(): void {
    resetRouteHandoff()
    leaveAccount()
    state.failure = t(
      '登录已失效，请重新登录。',
      '登入已失效，請重新登入。',
      'Your session has expired. Please sign in again.',
    )
    state.isReady = true
  }

  /** Another window has signed in or out. */
  function handleAuthStorageChange({ key }: StorageEvent): void {
    if (key !== null && key !== STORAGE_KEYS.token && key !== STORAGE_KEYS.userId) return
    resetRouteHandoff()
    renewHandoff()
    endWork()
    leaveAccount()
    void runStartUp()
  }

  return Object.assign(state, { runStartUp, refuseLogin, handleAuthStorageChange, stop, generation: () => generation })
}

/** A saved model that is no longer offered gives way to the default, but stays saved: it may be offered again. */
function withOfferedModel(config: UserConfig, models: readonly ModelInfo[], defaultId: string): UserConfig {
  const offered = (wanted: string) => models.find(({ id }) => id === wanted)
  const model = offered(config.model_id) ?? offered(defaultId) ?? models.at(0)
  const thinking_level = effectiveThinkingLevel(model, config.thinking_level)
  return { ...config, model_id: model?.id ?? '', thinking_level }
}

const KEPT = [
  '研究环境暂时无法更新，已保留当前内容，请稍后重试。',
  '研究環境暫時無法更新，已保留目前內容，請稍後重試。',
  'The research environment could not be updated. Your content was kept; please try again later.',
] as const

interface Launched {
  draftId: string
  text: string
}
