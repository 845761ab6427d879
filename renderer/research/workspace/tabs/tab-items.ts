/*
 * Builds plain display records from the workbench model: open tool previews, then the layout's
 * tabs, with flags gathered from the file, unsaved and unread state. The two helpers take such a
 * record and work out how much of its title fits and which state words it shows.
 */
import { withoutDirectionMarks } from '@/common/direction-marks'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { assetKey } from '@/renderer/research/foundation/resource-rules'
import { isEdited } from '../files/file-document'
import { nameOf } from '../paths'
import { isProtectedWorkspacePath } from '../tree/path-rules'
import type { WorkbenchModel } from '../use-workbench'
import { filePathOf, tabTitle } from './tab-rules'

export interface WorkbenchTabItem {
  key: string
  title: string
  path?: string
  /** A resource kind, or "tool_preview". */
  kind: string
  preview?: boolean
  dirty?: boolean
  readOnly?: boolean
  unread?: boolean
}

/**
 * A preview with the id "r:1" gets the key "tool:r:1".
 */
export const TOOL_KEY_PREFIX = 'tool:'

/** Tool previews come first. */
export function tabItems({ layout, tabs, files, unsaved, toolPreviews }: WorkbenchModel): WorkbenchTabItem[] {
  const previews = toolPreviews.open.value.map(({ id, path }) => ({
    key: TOOL_KEY_PREFIX + id,
    title: nameOf(path),
    path,
    kind: 'tool_preview',
  }))
  const resources = layout.tabs.map((tab) => {
    const key = assetKey(tab)
    // Without a path, as for a factor, `unsaved` is asked about edits by key, and `readOnly` is
    // false.
    const path = filePathOf(tab)
    return {
      key,
      title: tabTitle(tab),
      path,
      kind: tab.kind,
      preview: tab.preview,
      dirty: path ? isEdited(files.get(path)) : unsaved.isDocumentDirty(key),
      readOnly: !!path && (files.isReadOnly(path) || isProtectedWorkspacePath(path)),
      unread: tabs.unread.has(key),
    }
  })
  // Direction marks go from the displayed texts alone; the key stays as it was, so look-ups by it
  // still match.
  return [...previews, ...resources].map((item) => ({
    ...item,
    title: withoutDirectionMarks(item.title),
    path: item.path && withoutDirectionMarks(item.path),
  }))
}

/** How many characters of the title fit the room of eight Chinese ones. A Latin character takes half as much. */
export function nameLength({ title }: WorkbenchTabItem): number {
  // Eight Chinese characters or sixteen Latin ones reach exactly 8 and all count; the next one
  // breaks off. The loop steps by code point, so a surrogate pair counts once.
  let width = 0
  let count = 0
  for (const character of title) {
    width += character <= '~' ? 0.5 : 1
    if (width > 8) break
    count += 1
  }
  return count
}

export function tabStates({ readOnly, dirty, unread, preview }: WorkbenchTabItem): string[] {
  const { t } = useI18n()
  return [
    readOnly && t('只读', '唯讀', 'Read-only'),
    dirty && t('未保存', '未儲存', 'Unsaved'),
    unread && t('有新内容', '有新內容', 'Updated'),
    preview && t('预览', '預覽', 'Preview'),
  ].flatMap((word) => word || [])
}
