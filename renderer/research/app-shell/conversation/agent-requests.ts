import { onScopeDispose, watch } from 'vue'
import {
  assetInlineReference,
  serializeInlineReference,
} from '@/renderer/research/conversation-engine/references/inline-reference'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import { UnauthorizedError } from '@/renderer/research/foundation/errors/api-error'
import { useI18n } from '@/renderer/research/foundation/i18n'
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
  page: Pick<ConversationPageState, 'scopeKey' | 'report' | 'attempt'>
  navigation: Pick<ResearchNavigation, 'currentPage' | 'switchPage'>
  fullPath(): string
  /** Changes with every start-up and sign-out. */
  startUpGeneration(): number
  isLandingLeaving(): boolean
  signOut(): void
}

/** What the libraries and the workbench ask of the agent. Repairs and tunings are chat messages that cite the asset. */
export function createAgentRequests(options: AgentRequestOptions) {
  const { conversation, page, navigation } = options
  const { t } = useI18n()
  let isMounted = true
  let routeChanges = 0
  onScopeDispose(() => (isMounted = false))
  watch(options.fullPath, () => routeChanges++, { flush: 'sync' })

  /** True once the agent no longer runs what it was running; false when it has not stopped within 30 seconds. */
  async function stopAndEdit(): Promise<boolean> {
    const { scopeKey } = page
    const runId = conversation.session?.active_run_id
    if (!runId) return true
    await conversation.stop()
    for (let checks = 0; checks < STOP_CHECKS; checks++) {
      if (!isMounted || page.scopeKey !== scopeKey) return false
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

  /** Rejects while the caller's page is still on screen to show the failure; later ones go to the chat's notice. */
  async function requestRepair(run: AssetReference & { title?: string | null }): Promise<void> {
    const link = serializeInlineReference(assetInlineReference(run, run.title ?? undefined))
    if (!link) {
      throw new Error(
        t(
          '无法引用这次运行，请重新读取结果后重试。',
          '無法引用這次執行，請重新讀取結果後再試。',
          'This run could not be referenced. Reload its results and try again.',
        ),
      )
    }
    const origin = navigation.currentPage()
    const placeBefore = place()
    let expectedChanges = routeChanges
    const isCurrent = () => isMounted && place() === placeBefore && routeChanges === expectedChanges

    async function navigate(guard: () => boolean): Promise<boolean> {
      if (!isCurrent() || !guard()) return false
      if (origin === 'chat') return true
      // The request's own navigation does not count as the user moving on.
      expectedChanges++
      return (await navigation.switchPage('chat')) && isCurrent() && guard()
    }

    try {
      await conversation.submitRepair({
        text: `${t('帮我修复这个执行报错', '幫我修復這個執行錯誤', 'Help me fix this execution error.')} ${link}`,
        referenceKey: `${run.kind}:${run.id}`,
        isOnChat: () => isCurrent() && navigation.currentPage() === 'chat',
        isTransitioning: options.isLandingLeaving,
        navigate,
      })
    } catch (error) {
      if (!isCurrent()) return
      if (error instanceof UnauthorizedError) options.signOut()
      else if (navigation.currentPage() === origin) throw error
      else page.report(error)
    }
  }

  /** The text is addressed to the agent, so it is the same in every locale. */
  async function requestTuning(kind: 'factor' | 'strategy', id: string): Promise<void> {
    if (!(await navigation.switchPage('chat'))) return
    const link = serializeInlineReference(assetInlineReference({ kind, id }, kind === 'factor' ? '因子' : '策略'))
    const text = `请检查当前参数并进行参数调优，对比结果并说明最佳候选。\n\n${link}`
    await page.attempt(() => conversation.submit('queue', null, { text, preserveDraft: true }))
  }

  return { stopAndEdit, requestRepair, requestTuning }
}
