/*
 * Builds the context menu of the file tree. The selection is settled first, because labels,
 * targets and disabled states are then read from it. An entry whose copy is unfinished gets a
 * short menu of its own, anything else the menu for the whole selection. The builders leave false
 * where an item does not apply, and the last step filters those out.
 */
import {
  ClipboardPaste,
  Copy,
  Download,
  FilePlus,
  FolderOpen,
  FolderPlus,
  Link,
  Pencil,
  Quote,
  RotateCw,
  Scissors,
  Trash2,
} from '@lucide/vue'
import { t } from '@/renderer/research/foundation/i18n'
import type { ContextMenuEntry } from '@/renderer/research/foundation/kit'
import type { WorkspaceEntry } from '@/renderer/research/foundation/records/workspace'
import { menuItem as item } from '../menu-item'
import { isRemovableCopy } from '../operations/operation-requests'
import { collapseNestedPaths, isUnfinishedEntry, parentPath } from '../tree/path-rules'
import type { WorkbenchModel } from '../use-workbench'
import { openEntry } from './entry-actions'

const copyPathLabel = () => t('复制相对路径', '複製相對路徑', 'Copy relative path')
const downloadLabel = (isDirectory: boolean) =>
  isDirectory ? t('下载为 ZIP', '下載為 ZIP', 'Download as ZIP') : t('下载', '下載', 'Download')
/**
 * Returns a handler, so the clipboard is written only when the item is chosen, with one path per
 * line.
 */
const copyPaths = (paths: readonly string[]) => () => navigator.clipboard.writeText(paths.join('\n'))

function unfinishedItems(model: WorkbenchModel, entry: WorkspaceEntry): (ContextMenuEntry | false)[] {
  const { path } = entry
  const remove = () => model.operations.beginFileOperation('delete', [path])
  // A copy in conflict offers its path instead of a resume. Resuming is disabled while an
  // operation is pending without a request id. Download stays visible but disabled, so that the
  // user can read the reason.
  return [
    entry.operation_status === 'conflict'
      ? item('copy-conflict-path', copyPathLabel(), Link, copyPaths([path]))
      : item('resume-copy', t('恢复复制', '恢復複製', 'Resume copy'), RotateCw, () => model.resumeCopy(entry), {
          disabled: entry.operation_pending && !entry.operation_request_id,
        }),
    item('download-incomplete', downloadLabel(entry.type === 'directory'), Download, undefined, {
      disabled: true,
      disabledReason: t(
        '文件操作尚未完成，请先恢复或清理副本后再下载',
        '檔案操作尚未完成，請先恢復或清理副本後再下載',
        'Resume or remove the unfinished copy before downloading',
      ),
    }),
    isRemovableCopy(path, model.tree) &&
      item('delete-incomplete', t('删除未完成副本', '刪除未完成副本', 'Delete unfinished copy'), Trash2, remove, {
        danger: true,
        separatorBefore: true,
      }),
  ]
}

function selectionItems(model: WorkbenchModel, clickedPath: string): (ContextMenuEntry | false)[] {
  const { tree, operations } = model
  // Count, labels and the rules for a single item go by this collapsed list, not by the raw
  // selection.
  const paths = collapseNestedPaths(tree.selected(), tree.visibleOrder.value)
  const count = paths.length
  const isOneDirectory = count === 1 && tree.isDirectory(paths[0])
  // A single selected directory receives the paste itself. In all other cases it goes to the
  // parent of the clicked path, even if several directories are selected.
  const target = isOneDirectory ? paths[0] : parentPath(clickedPath)
  // An empty selection counts as not mutable. Otherwise one locked path is enough to disable
  // cutting and renaming and to leave out deleting.
  const isMutable = count > 0 && !paths.some(tree.isLocked)
  const unfinished = { disabled: paths.some(tree.isUnfinished) }
  const unwritable = {
    disabled: tree.isUnwritable(target),
    disabledReason: t('当前目录不可写', '目前目錄不可寫入', 'This folder is not writable'),
  }
  const clipboard = operations.clipboard.value

  // With three items the English label Copy becomes Copy 3 items; with one or none it stays as it
  // is.
  const counted = (zhCN: string, zhTW: string, en: string) =>
    count > 1 ? t(`${zhCN} ${count} 项`, `${zhTW} ${count} 項`, `${en} ${count} items`) : t(zhCN, zhTW, en)
  const labels = {
    open: isOneDirectory ? t('展开 / 收起', '展開 / 收合', 'Expand / collapse') : counted('打开', '開啟', 'Open'),
    download:
      count > 1
        ? t(`下载 ${count} 项（ZIP）`, `下載 ${count} 項（ZIP）`, `Download ${count} items (ZIP)`)
        : downloadLabel(isOneDirectory),
    paste: clipboard?.cut ? t('粘贴并移动', '貼上並移動', 'Paste and move') : t('粘贴', '貼上', 'Paste'),
    copyPath: count > 1 ? t('复制多个相对路径', '複製多個相對路徑', 'Copy relative paths') : copyPathLabel(),
  }
  // Paths without a known entry are skipped. Each remaining entry is opened pinned, the default of
  // openEntry.
  const open = () => paths.flatMap((path) => tree.entryOf(path) ?? []).forEach((entry) => openEntry(model, entry))
  // Passes only the kind, whereas rename also hands over the collapsed paths.
  const begin = (kind: Parameters<typeof operations.beginFileOperation>[0]) => () => operations.beginFileOperation(kind)
  const rename = () => operations.beginFileOperation('rename', paths)

  // With nothing selected, the items that need a path drop out. Creating and pasting depend on the
  // target, while copy, cut and rename remain as disabled items.
  return [
    count > 0 &&
      item(
        'reference-to-message',
        t('引用到消息', '引用到訊息', 'Reference in message'),
        Quote,
        () => model.referenceToMessage(),
        unfinished,
      ),
    count > 0 && item('open', labels.open, FolderOpen, open, unfinished),
    count > 0 &&
      item('download', labels.download, Download, () => model.download(paths), {
        ...unfinished,
        separatorBefore: true,
      }),
    item('create-file', t('新建文件', '新增檔案', 'New file'), FilePlus, begin('create_file'), unwritable),
    item(
      'create-directory',
      t('新建文件夹', '新增資料夾', 'New folder'),
      FolderPlus,
      begin('create_directory'),
      unwritable,
    ),
    item('copy-files', counted('复制', '複製', 'Copy'), Copy, () => operations.setWorkspaceClipboard(false), {
      disabled: count === 0 || unfinished.disabled,
      separatorBefore: true,
    }),
    item('cut-files', counted('剪切', '剪下', 'Cut'), Scissors, () => operations.setWorkspaceClipboard(true), {
      disabled: !isMutable,
    }),
    item('paste-files', labels.paste, ClipboardPaste, () => operations.pasteWorkspaceClipboard(target), {
      disabled: !clipboard || unwritable.disabled,
    }),
    count > 0 && item('copy-path', labels.copyPath, Link, copyPaths(paths)),
    item('rename', t('重命名', '重新命名', 'Rename'), Pencil, rename, {
      disabled: count !== 1 || !isMutable,
      separatorBefore: true,
    }),
    isMutable &&
      paths.every(tree.entryOf) &&
      item('delete', counted('删除', '刪除', 'Delete'), Trash2, begin('delete'), { danger: true }),
  ]
}

/** Selects the entry, unless it is part of the selection, and lists what can be done. Without an entry: the root. */
export function prepareFileMenu(model: WorkbenchModel, entry?: WorkspaceEntry): ContextMenuEntry[] {
  const { selected, selectOnly, focusSelected } = model.tree
  // A click inside a selection of several entries keeps them all, so the menu acts on the group.
  // This must come before the items are built, which read the selection again.
  if (entry && selected().includes(entry.path)) focusSelected(entry.path)
  else selectOnly(entry?.path ?? null)
  const items =
    entry && isUnfinishedEntry(entry) ? unfinishedItems(model, entry) : selectionItems(model, entry?.path ?? '')
  return items.filter((entry) => entry !== false)
}
