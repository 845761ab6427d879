/*
 * Describes the macOS menu bar as plain data: an application, an editing and a window menu, whose
 * entries pair an Electron role with a Chinese label. The roles bring both the action and the
 * usual shortcut, so no entry needs a click handler or an accelerator.
 */
import type { MenuItemConstructorOptions } from 'electron'

/**
 * One object serves for all the dividers; `as const` keeps the literal type that the template
 * demands, where a plain string would not compile.
 */
const SEPARATOR = { type: 'separator' } as const

/** The menu bar of macOS, where shortcuts such as ⌘C, ⌘W and ⌘Q work only through a menu. Electron's own is English. */
export const MAC_MENU: MenuItemConstructorOptions[] = [
  {
    label: 'Corvane',
    submenu: [
      { role: 'about', label: '关于 Corvane' },
      SEPARATOR,
      { role: 'services', label: '服务' },
      SEPARATOR,
      { role: 'hide', label: '隐藏 Corvane' },
      { role: 'hideOthers', label: '隐藏其他' },
      { role: 'unhide', label: '全部显示' },
      SEPARATOR,
      { role: 'quit', label: '退出 Corvane' },
    ],
  },
  {
    label: '编辑',
    submenu: [
      { role: 'undo', label: '撤销' },
      { role: 'redo', label: '重做' },
      SEPARATOR,
      { role: 'cut', label: '剪切' },
      { role: 'copy', label: '拷贝' },
      { role: 'paste', label: '粘贴' },
      { role: 'pasteAndMatchStyle', label: '粘贴并匹配样式' },
      { role: 'delete', label: '删除' },
      { role: 'selectAll', label: '全选' },
    ],
  },
  {
    role: 'window',
    label: '窗口',
    submenu: [
      { role: 'close', label: '关闭窗口' },
      { role: 'minimize', label: '最小化' },
      { role: 'zoom', label: '缩放' },
      SEPARATOR,
      { role: 'front', label: '前置全部窗口' },
    ],
  },
]
