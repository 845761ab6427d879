/*
 * Holds one request at a time for a workbench that may not be mounted yet, and hands it to the
 * view once there is one. Each opener wraps its call in a closure for inWorkbench, which stores it
 * in `pending`, shows the workbench and tries runPending; the watch on `workbench.view` tries
 * again after mounting. A change of `page.scopeKey` drops the request.
 */
import { nextTick, watch, type Ref } from 'vue'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import { useResearchActivities } from '@/renderer/research/conversation-view/activities/use-research-activities'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { ResearchUser } from '@/renderer/research/foundation/records/user'
import type { ConversationPageState } from './conversation/use-conversation-page'
import type { ResearchPageProps } from './pages/page-props'
import type { WorkbenchLink, WorkbenchState, WorkbenchView } from './workbench-state'

export interface WorkbenchLinkOptions {
  user: Readonly<Ref<ResearchUser | null>>
  conversation: ConversationSession
  page: ConversationPageState
  navigation: ResearchPageProps['navigation']
  workbench: WorkbenchState
}

/** Routes the conversation's "open this" requests to the workbench. */
export function createWorkbenchLink({ user, conversation, page, navigation, workbench }: WorkbenchLinkOptions) {
  const { t } = useI18n()

  /** The workbench loads on demand, so the latest request waits for it, for as long as its conversation is open. */
  let pending: ((view: WorkbenchView) => unknown) | null = null

  // Without a view the action stays in `pending` for the next try. It is cleared before the await,
  // so that the second trigger, the view watch, finds nothing and the action runs once.
  async function runPending(): Promise<void> {
    await nextTick()
    const action = pending
    if (!action || !workbench.view) return
    pending = null
    await action(workbench.view)
  }

  function inWorkbench(action: (view: WorkbenchView) => unknown): void {
    pending = action
    workbench.show()
    void page.attempt(runPending)
  }

  watch(
    () => workbench.view,
    () => void page.attempt(runPending),
  )
  // Sync, because a batched watcher would leave a moment in which the old conversation's request
  // could still run in the new one.
  watch(
    () => page.scopeKey,
    () => (pending = null),
    { flush: 'sync' },
  )

  const activities = useResearchActivities(
    () => (user.value ? String(user.value.id) : null),
    () => conversation.session?.id,
    () => conversation.session?.active_run_id,
    (reference, chatRunId) => {
      if (!workbench.dismissedRuns.includes(chatRunId)) inWorkbench((view) => view.openResource(reference, false))
    },
    () => navigation.currentPage() === 'chat',
  )

  const link: WorkbenchLink = {
    openFileInWorkbench: (path) => inWorkbench((view) => view.openWorkspaceFile(path)),
    openToolPreviewInWorkbench: (preview) => inWorkbench((view) => view.openToolPreview(preview)),
    openAssetReference({ kind, id }) {
      if (kind === 'factor' || kind === 'strategy') inWorkbench((view) => view.openResource({ kind, id }, true))
    },
    openInlineReference(reference) {
      if (reference.kind === 'asset') return link.openAssetReference({ kind: reference.assetKind, id: reference.id })
      const { kind, path } = reference
      if (kind !== 'directory') return link.openFileInWorkbench(path)
      // Only a directory needs an open session here; without one the notice is set and the
      // workbench stays as it is.
      if (conversation.session) return inWorkbench((view) => view.openWorkspaceReference({ kind, path }))
      page.notice = t(
        '请先打开会话，再定位工作区引用',
        '請先開啟對話，再定位工作區參照',
        'Open a conversation before locating a workspace reference.',
      )
    },
    // A getter, so that each read goes to the ref and stays reactive.
    get researchActivities() {
      return activities.value
    },
  }
  return link
}
