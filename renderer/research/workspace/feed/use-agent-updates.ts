import { watch } from 'vue'
import type { ResourceUpdate } from '@/renderer/research/foundation/records/resources'
import { assetKey } from '@/renderer/research/foundation/resource-rules'
import type { FileDocuments } from '../files/use-file-documents'
import type { LiveLayout } from '../layout/use-workbench-layout'
import { draftIdsOf, replaceDraftTabs, type Tab } from '../tabs/tab-rules'
import type { Tabs } from '../tabs/use-tabs'

const VIEW_FIELDS = ['view_tab', 'run_id', 'tuning_id'] as const

export interface AgentUpdatesOptions {
  updates(): readonly ResourceUpdate[]
  activeRunId(): string | undefined
  layout: LiveLayout
  tabs: Tabs
  files: FileDocuments
  /** False when that many tabs are too many. */
  admits(tabCount: number): boolean
  invalidateWorkspace(paths: string[]): void
}

/** Opens what the agent produces, and keeps the documents of its files in step. */
export function useAgentUpdates({
  updates,
  activeRunId,
  layout,
  tabs,
  files,
  admits,
  invalidateWorkspace,
}: AgentUpdatesOptions): void {
  /** Applying an unchanged entry again would reopen its tab, take the focus and revive a settled proposal. */
  const applied = new Map<string, ResourceUpdate>()

  function applyToFile(path: string, update: Tab): void {
    const { phase, diff, error, content } = update
    if (phase === 'generating' || phase === 'proposed') {
      files.propose(path, update)
      // The panel was opened after the run had ended, so nothing will confirm the proposal.
      if (!activeRunId()) void files.settleProposal(path)
      return
    }
    if (phase !== 'failed') {
      files.confirmProposal(path)
      return invalidateWorkspace([path])
    }
    if (!files.get(path) && content !== undefined) files.propose(path, update)
    const document = files.get(path)
    if (document) Object.assign(document, { error: error || '文件生成失败', phase, diff })
    void files.settleProposal(path)
  }

  function apply({ ref, ...fields }: ResourceUpdate, isNews: boolean): void {
    const resource: Tab = { ...ref, ...fields }
    const { kind, phase, path } = resource
    const key = assetKey(resource)
    const open = tabs.find(key)
    // An earlier result does not change what the user chose to see in its tab.
    for (const name of VIEW_FIELDS) if (!isNews && open?.[name]) Object.assign(resource, { [name]: open[name] })
    const isDraftClosed = (id: string) =>
      tabs.isSuppressed(assetKey({ kind: 'factor_draft', id })) ||
      tabs.isSuppressed(assetKey({ kind: 'strategy_draft', id }))
    if (phase === 'saved' && draftIdsOf(resource).some(isDraftClosed)) tabs.suppress(key)
    if (tabs.isSuppressed(key)) {
      // An update is applied only once, and the user may open the closed proposal again.
      if (kind === 'file' && path && files.get(path)?.unconfirmed) applyToFile(path, resource)
      return
    }

    if (phase === 'saved' && (kind === 'factor' || kind === 'strategy')) {
      const replaced = replaceDraftTabs(layout.tabs, layout.active_key, resource)
      if (!admits(replaced.tabs.length)) return
      tabs.replace(replaced)
    }
    if (kind === 'file' && path) applyToFile(path, resource)
    tabs.openResource(resource, false, false, true)
  }

  function applyAgentUpdates(list: readonly ResourceUpdate[], previous: readonly ResourceUpdate[] | undefined): void {
    const changed = list.filter((update) => {
      const last = applied.get(assetKey(update.ref))
      return last !== update && JSON.stringify(last) !== JSON.stringify(update)
    })
    const runId = activeRunId()
    const isNews = ({ live, source_run_id }: ResourceUpdate) =>
      (live && !!previous) || (!!runId && source_run_id === runId)
    const { active_key } = layout

    for (const update of changed) {
      const key = assetKey(update.ref)
      const wasUnread = tabs.unread.has(key)
      applied.set(key, update)
      apply(update, isNews(update))
      if (!isNews(update) && !wasUnread) tabs.unread.delete(key)
    }
    // Results of earlier runs must not displace the tab that the user left in front.
    if (!changed.some(isNews) && tabs.find(active_key)) layout.active_key = active_key
  }

  watch(
    activeRunId,
    (runId) => {
      if (runId) layout.suppressed_auto = []
    },
    { flush: 'sync' },
  )
  watch(updates, applyAgentUpdates, { immediate: true })
}
