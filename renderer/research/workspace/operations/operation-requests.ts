import { t } from '@/renderer/research/foundation/i18n'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import { isRecord } from '@/renderer/utils/values'
import type { WorkspaceOperation, WorkspaceOperationResult } from '@/renderer/research/foundation/records/workspace'
import type { FileTree } from '../navigator/use-file-tree'
import { nameOf } from '../paths'
import type { ConfirmedDeletion } from './confirmed-deletion'
import {
  childPath,
  collapseNestedPaths,
  isProtectedWorkspacePath,
  isValidEntryName,
  parentPath,
} from '../tree/path-rules'

export type FileOperationKind = 'create_file' | 'create_directory' | 'rename' | 'delete' | 'move' | 'copy'

export interface FileOperationState {
  /** The conversation whose panel began it. */
  sessionId: string
  kind: FileOperationKind
  paths: readonly string[]
  /** Where a new entry goes; for a rename, the entry's directory. */
  parent: string
  name: string
  /** Where a move or copy goes. */
  target: string
  /** Built by the first run and kept, with their ids, for every retry. */
  requests: readonly WorkspaceOperation[]
  /** The requests before this one are done. */
  index: number
  busy: boolean
  error: string
  /** The service has definitely refused the typed name, so the next run may send another one. */
  isNameRefused?: boolean
  /** The target exists, and the user has to choose. */
  conflict?: WorkspaceOperationResult
  /** A deletion whose questions about unsaved text are answered. */
  confirmed?: ConfirmedDeletion
}

type PathFacts = Pick<FileTree, 'entryOf' | 'isUnwritable' | 'isUnfinished' | 'isLocked'>

const TARGET_CONFLICTS: unknown[] = ['TARGET_EXISTS', 'DESTINATION_EXISTS', 'TARGET_TYPE_CONFLICT', 'TYPE_CONFLICT']

export const isCreate = (kind: FileOperationKind) => kind === 'create_file' || kind === 'create_directory'

/** The user types the name in the tree. */
export const isNamed = (kind: FileOperationKind) => isCreate(kind) || kind === 'rename'

export const codeOf = ({ code, error_code, detail }: WorkspaceOperationResult): unknown =>
  code ?? error_code ?? (isRecord(detail) && detail.code)

export const isTargetConflict = (result: WorkspaceOperationResult): boolean => TARGET_CONFLICTS.includes(codeOf(result))

/** The leftover of an interrupted copy is unwritable itself, yet it must be possible to clear it away. */
export function isRemovableCopy(path: string, tree: PathFacts): boolean {
  const entry = tree.entryOf(path)
  const isAbandoned = !!entry?.incomplete && ['pending', 'conflict'].includes(entry.operation_status ?? '')
  return isAbandoned && !entry.read_only && !isProtectedWorkspacePath(path) && !tree.isUnwritable(parentPath(path))
}

function checkDestination(directory: string, tree: PathFacts): void {
  const isMalformed =
    directory !== '' &&
    (directory.includes('\\') || directory.split('/').some((segment) => ['', '.', '..'].includes(segment)))
  if (isMalformed || tree.entryOf(directory)?.type === 'file') throw new Error('目标目录无效或不可写。')
  if (tree.isUnwritable(directory)) throw new Error('目标目录只读或文件操作尚未完成。')
}

/** Throws the reason when the operation is not allowed. */
export function buildRequests(
  { kind, paths, parent, name, target }: FileOperationState,
  tree: PathFacts,
): WorkspaceOperation[] {
  if (kind !== 'delete' && kind !== 'rename') checkDestination(isCreate(kind) ? parent : target, tree)
  if (kind !== 'delete' && paths.some(tree.isUnfinished)) throw new Error('未完成的目标不能作为复制或移动来源。')
  if (isNamed(kind) && !isValidEntryName(name)) {
    const text = t('请输入有效文件名。', '請輸入有效的檔案名稱。', 'Enter a valid file name.')
    // Without `user_message`, other locales would say that a request failed and should be repeated.
    throw Object.assign(new Error(text), { user_message: text })
  }

  const named = childPath(parent, name.trim())
  if (isCreate(kind))
    return [{ action: kind, path: named, ...(kind === 'create_file' && { content: '' }), request_id: randomUuid() }]

  return collapseNestedPaths(paths, paths).map((path) => {
    const isAllowed = kind === 'copy' || !tree.isLocked(path) || (kind === 'delete' && isRemovableCopy(path, tree))
    if (!isAllowed) throw new Error(`${path} 受保护或只读。`)
    if (kind === 'delete') return { action: kind, path, request_id: randomUuid() }
    const target_path = kind === 'rename' ? named : childPath(target, nameOf(path))
    return { action: kind === 'copy' ? kind : 'relocate', path, target_path, request_id: randomUuid() }
  })
}

/** "report.csv" becomes "report (2).csv", or the next number that is free. */
export function freeTargetPath(target: string, isTaken: (path: string) => boolean): string {
  const name = nameOf(target)
  const dot = name.lastIndexOf('.')
  const [stem, extension] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, '']
  for (let number = 2; ; number++) {
    const candidate = childPath(parentPath(target), `${stem} (${number})${extension}`)
    if (!isTaken(candidate)) return candidate
  }
}
