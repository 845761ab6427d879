/*
 * Opens files, previews and assets from the conversation in the workbench, or an asset in the
 * library when no session is open. Openers pass a closure to inWorkbench, which keeps only the
 * latest in `pending` until runPending finds a mounted view. Assets go through openAsset first,
 * which loads the link resolver on demand; with a session the tab is requested before the look-up,
 * without one the look-up comes first because the library path depends on it.
 */
import { nextTick, watch, type Ref } from 'vue'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import { useResearchActivities } from '@/renderer/research/conversation-view/activities/use-research-activities'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { AssetReference } from '@/renderer/research/foundation/records/sessions'
import type { ResearchUser } from '@/renderer/research/foundation/records/user'
import { notePress } from '@/renderer/utils/note-press'
import { mergeResourceUpdates } from '@/renderer/research/workspace/feed/resource-feed'
import type { ConversationPageState } from '../conversation/use-conversation-page'
import type { ResearchPageProps } from '../pages/page-props'
import type { WorkbenchLink, WorkbenchState, WorkbenchView } from '../workbench-state'

export interface WorkbenchLinkOptions {
  user: Readonly<Ref<ResearchUser | null>>
  conversation: ConversationSession
  page: ConversationPageState
  navigation: ResearchPageProps['navigation']
  workbench: WorkbenchState
  fullPath(): string
  /** Goes through the route's leave guard. */
  push(path: string): Promise<unknown>
}

/** Routes the conversation's "open this" requests to the workbench. */
export function createWorkbenchLink({
  user,
  conversation,
  page,
  navigation,
  workbench,
  fullPath,
  push,
}: WorkbenchLinkOptions) {
  const { t } = useI18n()

  /** The workbench loads on demand, so the latest request waits for it, for as long as its conversation is open. */
  let pending: ((view: WorkbenchView) => unknown) | null = null

  // Called by both inWorkbench and the view watch. With no view yet it leaves `pending` for the
  // next call; with one it clears it before awaiting, so the action is taken once and a newer
  // request set meanwhile is not wiped.
  async function runPending(): Promise<void> {
    await nextTick()
    const action = pending
    if (!action || !workbench.view) return
    pending = null
    await action(workbench.view)
  }

  function askForConversation(): void {
    conversation.error = t(
      '请先打开会话，再定位工作区引用',
      '請先開啟對話，再定位工作區參照',
      'Open a conversation before locating a workspace reference.',
    )
  }

  function inWorkbench(action: (view: WorkbenchView) => unknown): void {
    // Checked before `pending` is set, so a request without a session neither opens the workbench
    // nor waits for a later conversation.
    if (!conversation.session) return askForConversation()
    pending = action
    workbench.show()
    void page.attempt(runPending)
  }

  watch(
    () => workbench.view,
    () => void page.attempt(runPending),
  )
  // Sync, so that a view arriving in the same tick does not receive the request of the scope just
  // left.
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
      // Recorded even for a dismissed run, whose result is then listed without opening the
      // workbench. Not live, so that the feed's next read of stored resources may replace it.
      workbench.updates = mergeResourceUpdates(workbench.updates, [
        { ...reference, ref: reference, phase: 'saved', live: false },
      ])
      if (!workbench.dismissedRuns.includes(chatRunId)) inWorkbench((view) => view.openResource(reference))
    },
    () => navigation.currentPage() === 'chat',
  )

  async function openAsset(reference: AssetReference): Promise<void> {
    const hasActed = notePress()
    // Taken before the first await, to compare with after the waits.
    const { scopeKey } = page
    const path = fullPath()
    const { resolveResearchLink, libraryPathOf, waitingTabOf } = await import('./resolve-research-link')
    const lookUp = () => resolveResearchLink(reference)
    if (!conversation.session) {
      const descriptor = await lookUp()
      // The user may have moved on during the look-up, and a late push would pull them away.
      if (!hasActed() && fullPath() === path) await push(libraryPathOf(path, reference, descriptor))
    } else if ((await navigation.switchPage('chat')) && page.scopeKey === scopeKey)
      inWorkbench((view) => view.openLookedUp(waitingTabOf(reference), lookUp))
  }

  const link: WorkbenchLink = {
    openFileInWorkbench: (path) => inWorkbench((view) => view.openWorkspaceFile(path)),
    openToolPreviewInWorkbench: (preview) => inWorkbench((view) => view.openToolPreview(preview)),
    openAssetReference: (reference) => void page.attempt(() => openAsset(reference)),
    // Files and directories need a session, which inWorkbench checks; assets do not.
    openInlineReference(reference) {
      if (reference.kind === 'asset') return link.openAssetReference({ kind: reference.assetKind, id: reference.id })
      const { kind, path } = reference
      if (kind !== 'directory') return link.openFileInWorkbench(path)
      inWorkbench((view) => view.openWorkspaceReference({ kind, path }))
    },
    get researchActivities() {
      return activities.value
    },
  }
  return link
}
