import { computed, shallowReactive, shallowRef } from 'vue'
import { workspaceOperationMessage } from '@/renderer/research/foundation/errors/workspace-errors'
import { t } from '@/renderer/research/foundation/i18n'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import { notePress } from '@/renderer/utils/note-press'
import type { WorkspaceOperation } from '@/renderer/research/foundation/records/workspace'
import { writesEndedInside } from '../files/kept-drafts'
import type { Directories } from '../navigator/use-directories'
import type { FileTree } from '../navigator/use-file-tree'
import { nameOf } from '../paths'
import { failureText, type StatusLine } from '../status-line'
import type { InlineEditorState } from '../tree/inline-editor'
import { parentPath } from '../tree/path-rules'
import { ConfirmedDeletion, tellKept } from './confirmed-deletion'
import {
  buildRequests,
  codeOf,
  freeTargetPath,
  isCreate,
  isNamed,
  isTargetConflict,
  type FileOperationKind,
  type FileOperationState,
} from './operation-requests'
import { sendOperation } from './send-operation'
import { followPath, type StartedWork } from './started-work'

/** The outcome of a request with this name is not known, so only the same one may follow. */
const isNameFrozen = ({ requests, isNameRefused }: FileOperationState) => requests.length > 0 && !isNameRefused

const leavesPath = ({ action }: WorkspaceOperation) => action === 'delete' || action === 'relocate'

const UNFINISHED_STATUSES = ['pending', 'unknown', 'deleting', 'incomplete']

interface WorkspaceClipboard {
  paths: readonly string[]
  cut: boolean
}

export interface FileOperationOptions {
  work: StartedWork
  tree: FileTree
  directories: Directories
  status: StatusLine
  openResult(path: string, hasActed: boolean): unknown
}

export type FileOperations = ReturnType<typeof useFileOperation>

/** What the panel does with the file operation in progress, and the clipboard that feeds moves and copies. */
export function useFileOperation({ work, tree, directories, status, openResult }: FileOperationOptions) {
  const { signal, operation: current } = work
  const clipboard = shallowRef<WorkspaceClipboard | null>(null)
  /** The deletion that this panel has asked about, until the user closes its dialog. It may go on without. */
  const asked = shallowRef<FileOperationState | null>(null)
  const deletion = computed(() => (asked.value === current.value ? asked.value : null))

  /** False when the operation was refused. */
  function beginFileOperation(
    kind: FileOperationKind,
    paths = tree.selected(),
    target = tree.currentDirectory(),
  ): boolean {
    if (current.value?.busy) {
      status.show(
        t(
          '上一项文件操作仍在进行，请稍候再试。',
          '上一項檔案操作仍在進行，請稍候再試。',
          'The previous file operation is still under way. Try again in a moment.',
        ),
      )
      return false
    }
    const isRename = kind === 'rename'
    if (isCreate(kind) && tree.isUnwritable(target)) return refuse('当前目录不可写')
    if (isRename && (paths.length !== 1 || tree.isLocked(paths[0])))
      return refuse('此路径受保护，不能通过工作区文件操作修改')

    const parent = isRename ? parentPath(paths[0]) : target
    // The name is typed in the tree, which must therefore show that place.
    const wasSearching = tree.search.hasQuery && isNamed(kind)
    if (wasSearching) {
      tree.search.close()
      void tree.revealFile(isRename ? paths[0] : parent)
    }
    if (isCreate(kind) && parent !== '') {
      tree.expand(parent)
      void directories.loadDirectory(parent)
    }
    const name = isRename ? nameOf(paths[0]) : ''
    current.value = shallowReactive({
      sessionId: work.panel.sessionId,
      kind,
      paths: [...paths],
      parent,
      name,
      target,
      requests: [],
      index: 0,
      busy: false,
      error: '',
    })
    asked.value = kind === 'delete' ? current.value : null
    return true
  }

  function refuse(reason: string): false {
    status.fail(new Error(reason))
    return false
  }

  async function operate(request: WorkspaceOperation) {
    const result = await sendOperation(request, signal)
    signal.throwIfAborted()
    if (result.request_id !== request.request_id) throw new Error('服务返回的请求编号不匹配，保留原请求以便恢复。')
    return result
  }

  /** True for what was written since the user agreed to delete it, which then leaves the operation. */
  async function isKept(operation: FileOperationState, { path }: WorkspaceOperation): Promise<boolean> {
    const { confirmed, requests, index } = operation
    if (!(await confirmed?.hasChanged(path, requests.at(index + 1)?.path))) return false
    confirmed?.kept.push(path)
    operation.requests = requests.toSpliced(index, 1)
    return true
  }

  /** True when the next request may follow. Otherwise the operation holds the reason, and a retry repeats the request. */
  async function send(operation: FileOperationState, request: WorkspaceOperation): Promise<boolean> {
    const { action, path, target_path } = request
    if (await isKept(operation, request)) return true
    let result = await operate(request)
    if (result.status === 'requires_confirmation') {
      if (!result.confirmation_token) throw new Error('服务未返回有效删除确认凭据。')
      request.confirmation_token = result.confirmation_token
      if (await isKept(operation, request)) return true
      result = await operate(request)
    }
    const code = codeOf(result)
    if (result.status === 'completed' || (action === 'delete' && code === 'SOURCE_NOT_FOUND')) {
      operation.index++
      // At once, so that no autosave or revision check still uses the old path. Text typed during a deletion stays open.
      if (leavesPath(request) && !operation.confirmed?.isTypedIn(path))
        followPath(work, operation.sessionId, path, target_path)
      return true
    }
    if (code === 'INVALID_CONFIRMATION') request.confirmation_token = undefined
    if (UNFINISHED_STATUSES.includes(result.status)) {
      operation.error = '操作尚未完成，点击重试将沿用原请求编号。'
      if (tree.isDirectory(path)) operation.confirmed?.forgetRevision(path)
    } else if (result.status !== 'conflict') operation.error = workspaceOperationMessage(result, '文件操作失败。')
    else {
      operation.isNameRefused = isNamed(operation.kind)
      operation.conflict = target_path && isTargetConflict(result) ? result : undefined
      operation.error = workspaceOperationMessage(result, '目标存在或文件已变化。')
    }
    return false
  }

  /**
   * Before the first request: a question that comes later would take the keyboard from whatever the user does by then. An
   * unsaved text moves along with its file.
   */
  async function confirmRemaining(operation: FileOperationState): Promise<boolean> {
    const { kind, requests, index, confirmed } = operation
    if (kind !== 'copy' && kind !== 'delete') return true
    const paths = requests.slice(index).map(({ path }) => path)
    // What was typed since a deletion began stays without a question.
    for (const path of paths) if (!confirmed?.isTypedIn(path) && !(await work.panel.confirmPath(path))) return false
    if (kind === 'delete') {
      operation.confirmed ??= new ConfirmedDeletion(signal)
      await operation.confirmed.noteRevisions(paths)
    }
    return true
  }

  async function sendRemaining(operation: FileOperationState): Promise<boolean> {
    const first = operation.index
    try {
      while (operation.index < operation.requests.length) {
        const request = operation.requests[operation.index]
        const isWritten = await writesEndedInside(request.path)
        if (request.action === 'copy' && !isWritten) throw new Error('请先处理文件的保存状态。')
        if (!(await send(operation, request))) return false
      }
    } finally {
      // Once for all: with many files, the tree takes longer than a request. An unfinished one may have left a partial copy.
      const { requests, index } = operation
      const gone = requests.slice(first, index).filter(leavesPath)
      const changed = requests.slice(first, index + 1).flatMap(({ path, target_path = path }) => [path, target_path])
      if (!signal.aborted) await work.panel.updateTree(gone, new Set(changed.map(parentPath)))
    }
    return !signal.aborted
  }

  async function runFileOperation(): Promise<void> {
    const operation = current.value
    if (!operation || operation.busy) return
    const hasActed = notePress()
    const clipboardBefore = clipboard.value
    Object.assign(operation, { busy: true, error: '', conflict: undefined })
    // The others have a field that shows that they run.
    const progress: Partial<Record<FileOperationKind, string>> = {
      move: t('正在移动…', '正在移動…', 'Moving…'),
      copy: t('正在复制…', '正在複製…', 'Copying…'),
      delete: t('正在删除…', '正在刪除…', 'Deleting…'),
    }
    const text = progress[operation.kind]
    const endProgress = text ? status.showProgress(text) : undefined
    try {
      if (operation.requests.length === 0 || operation.isNameRefused) {
        operation.requests = buildRequests(operation, tree)
        if (operation.kind === 'delete') tree.noteDeletion(operation.paths.at(-1)!)
        operation.isNameRefused = false
      }
      if (!(await confirmRemaining(operation)) || !(await sendRemaining(operation))) return
    } catch (error) {
      operation.error = failureText(error)
      return
    } finally {
      operation.busy = false
      endProgress?.()
      const { path } = operation.requests.at(operation.index) ?? { path: operation.name }
      if (operation.error && !signal.aborted) {
        // The failure shows nowhere else.
        if (!deletion.value) tree.showFilePane()
        status.notifyAbsent(nameOf(path), operation.error)
      }
    }

    current.value = null
    const kept = operation.confirmed?.kept ?? []
    if (kept.length > 0) tellKept(kept, status)
    if (!status.isShown()) return
    // What was cut meanwhile still waits to be pasted.
    if (clipboard.value?.cut && clipboard.value === clipboardBefore) clipboard.value = null
    if (kept.length === 0) status.show('文件操作已完成。', 'success')
    tree.search.retry()
    if (operation.kind !== 'create_file' && operation.kind !== 'rename') return
    const [{ path, target_path = path }] = operation.requests
    if (!tree.isDirectory(target_path)) openResult(target_path, hasActed())
  }

  function resolveOperationConflict(keepBoth: boolean): void {
    const operation = current.value
    const request = operation?.requests[operation.index]
    if (!operation?.conflict || operation.busy || !request?.target_path) return
    operation.isNameRefused = false
    if (keepBoth) {
      const target_path = freeTargetPath(request.target_path, (path) => !!tree.entryOf(path))
      operation.requests = operation.requests.with(operation.index, {
        ...request,
        target_path,
        request_id: randomUuid(),
      })
    } else operation.index++
    void runFileOperation()
  }

  function transfer(kind: 'move' | 'copy', paths: readonly string[], target: string): void {
    // Files dropped from outside reach the tree as an empty list.
    if (paths.length > 0 && beginFileOperation(kind, [...paths], target)) void runFileOperation()
  }

  function setWorkspaceClipboard(cut: boolean): void {
    const paths = [...tree.selected()]
    if (paths.some((path) => tree.isUnfinished(path) || (cut && tree.isLocked(path))))
      status.show('选中范围包含只读、受保护或未完成项目。', 'error')
    else if (paths.length > 0) clipboard.value = { paths, cut }
  }

  function pasteWorkspaceClipboard(target = tree.currentDirectory()): void {
    if (clipboard.value) transfer(clipboard.value.cut ? 'move' : 'copy', clipboard.value.paths, target)
  }

  function cancel(): void {
    if (!current.value?.busy) current.value = null
  }

  const inlineEditor = computed((): InlineEditorState | undefined => {
    if (!current.value) return undefined
    const { kind, paths, parent, name, busy, error } = current.value
    if (!isNamed(kind)) return undefined
    return {
      kind,
      path: kind === 'rename' ? paths[0] : undefined,
      parent,
      name,
      busy,
      error,
      frozen: isNameFrozen(current.value),
    }
  })

  return {
    current,
    deletion,
    clipboard,
    inlineEditor,
    beginFileOperation,
    runFileOperation,
    resolveOperationConflict,
    setWorkspaceClipboard,
    pasteWorkspaceClipboard,
    moveEntries: (paths: readonly string[], target: string) => transfer('move', paths, target),
    setName(name: string): void {
      if (current.value && !current.value.busy && !isNameFrozen(current.value)) current.value.name = name
    },
    cancel,
    /** A deletion that runs goes on; any other is given up. */
    closeDeletion(): void {
      asked.value = null
      cancel()
    },
  }
}
