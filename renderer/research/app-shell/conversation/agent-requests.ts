import { until } from '@vueuse/core'
import { onScopeDispose, shallowRef, watch } from 'vue'
import {
  assetInlineReference,
  serializeInlineReference,
} from '@/renderer/research/conversation-engine/references/inline-reference'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import { UnauthorizedError } from '@/renderer/research/foundation/errors/api-error'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { saveOpenTexts } from '@/renderer/research/foundation/open-texts'
import { isTerminalRunStatus } from '@/renderer/research/foundation/records/conversation-run'
import type { AssetReference } from '@/renderer/research/foundation/records/sessions'
import { researchApiBase } from '@/renderer/research/foundation/requests/api-url'
import { abortableDelay, readToken } from '@/renderer/research/foundation/requests/core'
import type { ResearchNavigation } from '../navigation/research-navigation'
import type { ConversationPageState } from './use-conversation-page'

const STOP_CHECKS = 60
const STOP_CHECK_DELAY_MS = 500

export interface AgentRequestOptions {
  conversation: ConversationSession
  page: Pick<ConversationPageState, 'scopeKey' | 'report'>
  navigation: Pick<ResearchNavigation, 'currentPage' | 'switchPage'>
  fullPath(): string
  /** Changes with every start-up and sign-out. */
  startUpGeneration(): number
  isLandingLeaving(): boolean
  refuseLogin(): void
}

type TitledReference = AssetReference & { title?: string | null }

/** What the libraries and the workbench ask of the agent. Repairs and tunings are chat messages that cite the asset. */
export function createAgentRequests(options: AgentRequestOptions) {
  const { conversation, page, navigation } = options
  const { t } = useI18n()
  const isMounted = shallowRef(true)
  let routeChanges = 0
  onScopeDispose(() => (isMounted.value = false))
  watch(options.fullPath, () => routeChanges++, { flush: 'sync' })

  /** True once the agent no longer runs what it was running; false when it has not stopped within 30 seconds. */
  async function stopAndEdit(): Promise<boolean> {
    const { scopeKey } = page
    const runId = conversation.session?.active_run_id
    if (!runId) return true
    await conversation.stop()
    for (let checks = 0; checks < STOP_CHECKS; checks++) {
      if (!isMounted.value || page.scopeKey !== scopeKey) return false
      if (conversation.session?.active_run_id !== runId) return true
      if (isTerminalRunStatus(conversation.runs.get(runId)?.status)) return true
      await abortableDelay(STOP_CHECK_DELAY_MS)
      await conversation.refresh()
    }
    return false
  }

  const place = () =>
    JSON.stringify([
      readToken(),
      researchApiBase(),
      options.startUpGeneration(),
      page.scopeKey,
      conversation.session?.current_path_id,
    ])

  /** Only a loaded conversation knows its path and its questions. False when the user has moved on meanwhile. */
  async function isLoaded(): Promise<boolean> {
    const { scopeKey } = page
    // The wait is spent in the chat, so that nobody is taken there later.
    if (conversation.loading && !(await navigation.switchPage('chat'))) return false
    const changes = routeChanges
    await until(() => !conversation.loading || !isMounted.value || page.scopeKey !== scopeKey).toBe(true)
    return isMounted.value && page.scopeKey === scopeKey && routeChanges === changes
  }

  /**
   * Sends a request that ends with a link to the asset. Rejects while the caller's page is still on screen to show the
   * failure; later ones go to the chat's notice.
   */
  async function ask(request: string, asset: TitledReference): Promise<void> {
    const link = serializeInlineReference(assetInlineReference(asset, asset.title ?? undefined))
    if (!link) {
      throw new Error(
        t(
          '无法引用这次运行，请重新读取结果后重试。',
          '無法引用這次執行，請重新讀取結果後再試。',
          'This run could not be referenced. Reload its results and try again.',
        ),
      )
    }
    // From now on, and not when the message goes out: a page is left without a question while it saves all that it holds.
    void saveOpenTexts()
    const origin = navigation.currentPage()
    if (!(await isLoaded())) return
    const placeBefore = place()
    let expectedChanges = routeChanges
    const isCurrent = () => isMounted.value && place() === placeBefore && routeChanges === expectedChanges

    async function navigate(guard: () => boolean): Promise<boolean> {
      if (!isCurrent() || !guard()) return false
      if (navigation.currentPage() === 'chat') return true
      // The request's own navigation does not count as the user moving on.
      expectedChanges++
      return (await navigation.switchPage('chat')) && isCurrent() && guard()
    }

    try {
      await conversation.submitRepair({
        text: request + link,
        referenceKey: `${asset.kind}:${asset.id}`,
        isOnChat: () => isCurrent() && navigation.currentPage() === 'chat',
        isTransitioning: options.isLandingLeaving,
        navigate,
      })
    } catch (error) {
      if (!isCurrent()) return
      if (error instanceof UnauthorizedError) options.refuseLogin()
      else if (navigation.currentPage() === origin) throw error
      else page.report(error)
    }
  }

  const requestRepair = (run: TitledReference) =>
    ask(`${t('帮我修复这个执行报错', '幫我修復這個執行錯誤', 'Help me fix this execution error.')} `, run)

  function requestTuning(asset: TitledReference): Promise<void> {
    const request = t(
      '请检查当前参数并进行参数调优，对比结果并说明最佳候选。',
      '請檢查目前參數並進行參數調優，比較結果並說明最佳候選。',
      'Check the current parameters and tune them. Compare the results and name the best candidate.',
    )
    return ask(`${request}\n\n`, asset)
  }

  return { stopAndEdit, requestRepair, requestTuning }
}
