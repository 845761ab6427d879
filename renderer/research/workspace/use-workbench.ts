/*
 * Creates the layout, directory listings, tree, file documents, saves, tabs and operations for one
 * user and session, and returns them as one model. The parts reach one another through callbacks:
 * opening a file's tab opens its document, typing pins the tab, and a save has the parent
 * directory read again. Several callbacks name constants that are declared further down, so the
 * order of the calls matters: a callback that ran during setup, before its constant was set, would
 * throw. The layout object is shared, and its tabs are what the limit, the sync and the closing
 * checks go by.
 */
import { onScopeDispose, ref, watch } from 'vue'
import type { TitledReference } from '@/renderer/research/documents/document/document-resource'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { WorkspaceEntry } from '@/renderer/research/foundation/records/workspace'
import { assetKey } from '@/renderer/research/foundation/resource-rules'
import { useAgentUpdates } from './feed/use-agent-updates'
import { useHostResources } from './feed/use-host-resources'
import { isEdited } from './files/file-document'
import { useFileDocuments } from './files/use-file-documents'
import { useFileSaves } from './files/use-file-saves'
import { WORKBENCH_LAYOUT_LIMITS } from './layout/layout-rules'
import { useWorkbenchLayout } from './layout/use-workbench-layout'
import { useDirectories } from './navigator/use-directories'
import { useFileTree } from './navigator/use-file-tree'
import { createDownloads } from './operations/download'
import { resumeIncompleteCopy } from './operations/resume-copy'
import { useStartedWork } from './operations/started-work'
import { useFileOperation } from './operations/use-file-operation'
import { useUploads } from './operations/use-uploads'
import { createStatusLine } from './status-line'
import { filePathOf, fileTab, tabsAfterPathGone, tabsInside, type Tab } from './tabs/tab-rules'
import { useLookUps } from './tabs/use-look-ups'
import { useTabs, type Tabs } from './tabs/use-tabs'
import { useToolPreviews } from './tabs/use-tool-previews'
import { useUnsavedTabs } from './tabs/use-unsaved-tabs'
import { isReadOnlyWorkspacePath, isSameOrInside, isUnfinishedEntry, parentPath, pathAfter } from './tree/path-rules'
import { useLifetime } from './use-lifetime'
import { useWorkspaceSync } from './use-workspace-sync'
import type { WorkbenchProps } from './workbench-props'

export type WorkbenchModel = ReturnType<typeof useWorkbench>

/** Wires the parts of one conversation's workbench together. */
export function useWorkbench(props: WorkbenchProps) {
  const { t } = useI18n()
  const signal = useLifetime()
  const isOpen = () => !!props.open
  const isExecuting = () => !!props.executing
  const fileKey = (path: string) => assetKey(fileTab(path))

  const status = createStatusLine(() => isOpen() && !signal.aborted)
  const { layout, forgetLayout } = useWorkbenchLayout(props.userId, props.sessionId, isOpen)
  const directories = useDirectories()
  const tree = useFileTree(layout, directories, isOpen)
  const files = useFileDocuments({
    isExecuting,
    // Two sources can describe a file, its entry in the tree and its open tab, and either may be
    // absent.
    marksOf: (path) => [tree.entryOf(path), layout.tabs.find((tab) => filePathOf(tab) === path)],
    // saves is declared below and itself takes files. The written return type keeps TypeScript
    // from having to infer the two from each other.
    onDraftLeft: (path): void => saves.scheduleAutosave(path),
  })
  const saves = useFileSaves({
    files,
    isExecuting,
    isShown: (path): boolean => status.isShown() && !!tabs.find(fileKey(path)),
    onEdit(path): void {
      tabs.pinTab(fileKey(path))
      // A confirmed operation is told of the typing, since the user's answer to it was given
      // before this text existed.
      work.operation.value?.confirmed?.noteTyping(path)
      // "Saved" would contradict what is being typed.
      if (status.current.value?.tone === 'success') status.show('')
    },
    onSaved(path) {
      status.show(`已保存 ${fileTab(path).title}`, 'success')
      // The listing still describes the file as it was before the save. Nothing waits for this
      // read.
      void directories.loadDirectory(parentPath(path))
    },
  })
  const unsaved = useUnsavedTabs({
    files,
    saves,
    isExecuting,
    // Brings the file whose text could not be saved back into view: its tab if there is one,
    // otherwise a new tab for a document that is still held without one.
    onRefused(tab): void {
      // It says why, except during a run.
      if (tabs.find(assetKey(tab))) tabs.activateTab(assetKey(tab))
      else if (files.get(filePathOf(tab))) tabs.openResource(tab)
      if (!isExecuting()) return
      const text = t(
        '本轮执行期间不能保存，结束后会自动保存。',
        '本輪執行期間無法儲存，結束後會自動儲存。',
        'Nothing can be saved during a run. It is saved by itself afterwards.',
      )
      status.show(text, 'error')
    },
  })
  onScopeDispose(() => {
    // Disposal cannot wait for an answer, so the open tabs are forgotten here without asking.
    layout.tabs.forEach(unsaved.forget)
    // Nobody tells a closed panel when this run begins to work.
    if (props.activeRunId) saves.doubtSaves()
  })

  // Takes the total that would be open, not the number being added. Exactly the limit is still
  // allowed; one more shows the message and returns false.
  function isWithinLimit(count: number): boolean {
    const { tabs: limit } = WORKBENCH_LAYOUT_LIMITS
    if (count <= limit) return true
    const text = t(
      `工作台最多打开 ${limit} 个标签，请先关闭部分标签`,
      `工作台最多可開啟 ${limit} 個標籤，請先關閉部分標籤`,
      `You can open up to ${limit} workspace tabs. Close some tabs first.`,
    )
    status.show(text, 'error')
    return false
  }
  // Tool previews and layout tabs share one limit, so each side adds the other's present count.
  // With 3 tabs open, a call with 2 previews tests 5.
  const toolPreviews = useToolPreviews(
    () => props.toolPreviews ?? [],
    (count) => isWithinLimit(count + layout.tabs.length),
  )
  const admits = (tabCount: number) => isWithinLimit(tabCount + toolPreviews.open.value.length)

  const tabs: Tabs = useTabs({
    layout,
    admits,
    hasUnsavedWork: unsaved.hasUnsavedWork,
    // A tab and a tool preview are not shown together, so showing a tab puts the preview away.
    onShow: () => toolPreviews.show(null),
    onRemove: unsaved.forget,
    onOpen(tab, reveal) {
      // Tabs that are not files have no path here, and neither open a document nor move the tree.
      const path = filePathOf(tab)
      if (path) files.open(path)
      if (path && reveal) void tree.revealFile(path)
    },
  })

  // Asks the server for the file's entry, so it also works for a path that the tree has not
  // listed. An unfinished copy is turned down with an error whose text is meant for the user;
  // openWorkspaceFile passes such failures to the status line.
  async function lookUpFile(path: string): Promise<Tab> {
    const entry = await workspaceApi.fileEntry(path)
    if (isUnfinishedEntry(entry)) {
      const text = t('此复制尚未完成。', '此複製尚未完成。', 'This copy is not complete yet.')
      throw Object.assign(new Error(text), { user_message: text })
    }
    // Either the path, the fresh entry or the one in the tree can supply the reason for read-only.
    const read_only = isReadOnlyWorkspacePath(path, entry, tree.entryOf(path))
    return { ...fileTab(path), title: entry.name, read_only, source: entry.source }
  }

  async function openWorkspaceFile(path: string, pin = true): Promise<void> {
    try {
      // openLookedUp is set only further down, so this function must not be called before setup
      // has got that far.
      await openLookedUp(fileTab(path), () => lookUpFile(path), { reveal: true, pin })
    } catch (error) {
      // What is not there does not stay selected.
      if (!tree.entryOf(path)) tree.followPath(path)
      status.fail(error)
    }
  }

  /** Opens the file that the user's work has led to: behind, if the user has turned to something else meanwhile. */
  function openResult(path: string, hasActed: boolean): unknown {
    return hasActed ? tabs.openBehind(fileTab(path)) : openWorkspaceFile(path)
  }

  /** Stops at the first tab that the user keeps. */
  async function closeTabs(closing: readonly Tab[]): Promise<void> {
    // One tab at a time, since each may need an answer. For tabs a, b and c, keeping b leaves a
    // closed and b and c open.
    for (const tab of closing) {
      if (!(await unsaved.confirmTabClose(tab))) return
      tabs.remove(assetKey(tab))
      // The comparison with the agent's change would otherwise stay for the whole conversation.
      const document = files.get(filePathOf(tab))
      // An unconfirmed document keeps its comparison, because its proposal has yet to be settled.
      if (document && !document.unconfirmed) document.diff = undefined
    }
  }

  /** The Markdown file being edited in the dialog. */
  const markdownPath = ref<string | null>(null)
  // This call starts work at once: it reads the shown directories and opens the documents of the
  // restored tabs. The tree, files and saves must therefore exist before it.
  const sync = useWorkspaceSync({
    props,
    layout,
    directories,
    tree,
    files,
    saves,
    isOperating(): boolean {
      const { value: operation } = work.operation
      // An operation with a single request does not count. While this is true, the regular check
      // leaves the listings alone but still checks the open files.
      return !!operation?.busy && operation.requests.length > 1
    },
  })
  const { invalidateWorkspace } = sync
  const work = useStartedWork(props.userId, {
    sessionId: props.sessionId,
    updateTree(gone, changed) {
      // Paths in the tree are moved or dropped before the first directory is read again. The
      // returned promise settles with those reads, so the caller can wait for the new listings.
      for (const { path, target_path } of gone) tree.followPath(path, target_path)
      return Promise.all([...changed].map(directories.reloadDirectory))
    },
    onStored(path) {
      // The read that a parallel upload began may not list this file yet.
      void directories.reloadDirectory(parentPath(path))
      invalidateWorkspace([path])
    },
    async confirmPath(path) {
      // Must come before the documents are listed, or text that is kept but not open would be
      // missing from the question below.
      await files.openKeptInside(path)
      // A tab that was closed during a run has left its text unsaved.
      const inside = [...files.documents.keys()].filter((open) => isSameOrInside(open, path))
      const isConfirmed = await unsaved.confirmAll(inside.map(fileTab), 'copying')
      // The panel has closed before the user could answer.
      if (!isConfirmed && signal.aborted) throw new Error('请先处理文件的保存状态。')
      // False means that the user declined, which differs from the error thrown above when the
      // panel went away.
      return isConfirmed
    },
    // With a target the path has moved; without one it is gone. Documents follow first and the
    // tabs are replaced next, so the loop below already finds the tabs under their new paths.
    // After a move from a to b, the tab of a/x.md is looked up as b/x.md. Without a target the
    // loop has nothing to do, and a Markdown dialog on a removed file closes.
    onPathGone(path, target) {
      files.followPath(path, target)
      tabs.replace(tabsAfterPathGone(layout.tabs, layout.active_key, path, target))
      if (markdownPath.value !== null) markdownPath.value = pathAfter(markdownPath.value, path, target) ?? null
      for (const { id } of target ? tabsInside(layout.tabs, target) : []) {
        void files.refresh(id)
        // Text typed while the request was under way.
        if (isEdited(files.get(id))) saves.scheduleAutosave(id)
      }
    },
  })
  const { openLookedUp } = useLookUps({
    layout,
    tabs,
    work,
    sessionId: props.sessionId,
    onFailure: status.fail,
    hasUnsavedWork: unsaved.hasUnsavedWork,
  })
  const uploads = useUploads({
    work,
    status,
    // Progress and failures show nowhere else.
    onStart: tree.showFilePane,
    openResult,
  })
  const operations = useFileOperation({ work, tree, directories, status, openResult })

  useAgentUpdates({
    layout,
    tabs,
    files,
    admits,
    invalidateWorkspace,
    // Passed as functions so that later values of the props are read, not those from setup.
    updates: () => props.updates ?? [],
    activeRunId: () => props.activeRunId,
  })
  useHostResources(props, tabs)

  // Counts the documents and the current operation that have failed, not single faults: an error
  // and a conflict in one document make 1.
  const failureCount = () =>
    [...files.documents.values(), operations.current.value].filter((item) => item?.error || item?.conflict).length
  watch(failureCount, (count, countBefore) => {
    // An earlier success must not stand above a save or an operation that has since failed.
    if (count > countBefore && status.current.value?.tone === 'success') status.show('')
  })
  // The synchronous flush tells the host within the change itself. With the default flush it could
  // still act on the old answer until the next update.
  watch(unsaved.isDirty, (isDirty) => props.onDirtyChange?.(isDirty), { flush: 'sync' })

  /** Incremented to reload the factor and strategy lists, which a run of the agent may have changed. */
  const libraryVersion = ref(0)
  // Only the end of a run counts, because its changes are complete by then.
  watch(isExecuting, (executing) => {
    if (!executing) libraryVersion.value += 1
  })

  const startDownload = createDownloads({
    work,
    status,
    files,
    saves,
    isDirectory: tree.isDirectory,
    // Its tab may have closed.
    onRefused: (path) => tabs.openBehind(fileTab(path)),
  })
  function download(paths?: readonly string[]): void {
    const activePath = filePathOf(tabs.active.value)
    // Paths that are passed in win, even an empty list. Next comes the file in the active tab, and
    // only without one the tree's selection: with d/a.md active and b.md selected, d/a.md is
    // downloaded.
    void startDownload(paths ?? (activePath ? [activePath] : tree.selected()))
  }

  return {
    props,
    layout,
    status,
    directories,
    tree,
    files,
    saves,
    unsaved,
    tabs,
    toolPreviews,
    operations,
    uploads,
    forgetLayout,
    openLookedUp,
    openWorkspaceFile,
    closeTabs,
    download,
    ...sync,
    libraryVersion,
    markdownPath,
    // Asks about all open tabs in both cases; the flag changes only the reason that is passed
    // along.
    guardLeave: (forTrading = false) => unsaved.confirmAll(layout.tabs, forTrading ? 'trading' : 'closing'),
    resumeCopy: (entry: WorkspaceEntry) =>
      resumeIncompleteCopy(entry, { status, signal: work.signal, invalidateWorkspace }),
    referenceAssetToMessage: (asset: TitledReference) => props.onReferenceAssetToMessage?.([asset]),
    // Without an argument the selection is read at the time of the call. A path that the tree does
    // not know as a directory is sent as a file.
    referenceToMessage: (paths: readonly string[] = tree.selected()) =>
      props.onReferenceToMessage?.(
        paths.map((path) => ({ kind: tree.isDirectory(path) ? 'directory' : 'file', path })),
      ),
  }
}
