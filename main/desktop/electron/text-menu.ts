import { Menu, type ContextMenuParams } from 'electron'

/**
 * The menu of a right click in a text field or on selected text: Electron has none by itself. It is not asked for where
 * the page shows a menu of its own.
 */
export function showTextMenu({ isEditable, selectionText, editFlags }: ContextMenuParams): void {
  const { canCut, canCopy, canPaste, canSelectAll } = editFlags
  if (!isEditable && selectionText.trim() === '') return
  const entries = [
    { role: 'cut', label: '剪切', works: isEditable && canCut },
    { role: 'copy', label: '复制', works: canCopy },
    { role: 'paste', label: '粘贴', works: isEditable && canPaste },
    { role: 'selectAll', label: '全选', works: canSelectAll },
  ] as const
  const working = entries.filter(({ works }) => works)
  if (working.length > 0) Menu.buildFromTemplate(working.map(({ role, label }) => ({ role, label }))).popup()
}
