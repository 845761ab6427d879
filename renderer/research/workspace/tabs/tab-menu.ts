/*
 * Builds the context menu of one tab. Key, path and position are worked out once, when the menu is
 * built, and the entries' actions hand them to the model on the press. All the closing entries go
 * through `closeTabs` and differ in the list they pass.
 */
import { ArrowLeftToLine, ArrowRightToLine, CopyX, Download, ListX, Pencil, Pin, Quote, X } from '@lucide/vue'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { ContextMenuEntry } from '@/renderer/research/foundation/kit'
import { ASSET_KINDS } from '@/renderer/research/foundation/records/sessions'
import { assetKey } from '@/renderer/research/foundation/resource-rules'
import { menuItem as item } from '../menu-item'
import { isMarkdownFile } from '../paths'
import type { WorkbenchModel } from '../use-workbench'
import { filePathOf, type Tab } from './tab-rules'

export function tabMenuItems(model: WorkbenchModel, tab: Tab): ContextMenuEntry[] {
  const { t } = useI18n()
  const { tabs } = model.layout
  const key = assetKey(tab)
  // The tab has to be an element of `layout.tabs`. For a copy this would be -1, and "close other"
  // would then spare the last tab instead.
  const at = tabs.indexOf(tab)
  const path = filePathOf(tab)
  // The outer call fixes which tabs are meant; the function it returns does the closing.
  const close = (closing: readonly Tab[]) => () => model.closeTabs(closing)

  function reference() {
    if (path) return model.referenceToMessage([path])
    // A draft is not an asset yet.
    const kind = ASSET_KINDS.find((assetKind) => assetKind === tab.kind)
    // For a kind outside the list `kind` is undefined, and the press does nothing.
    return kind && model.referenceAssetToMessage({ kind, id: tab.id, title: tab.title })
  }

  function editMarkdown(): void {
    model.tabs.activateTab(key)
    model.markdownPath.value = path ?? null
  }

  // With tabs a, b, c and the menu on b, "other" closes a and c, "left" closes a and "right"
  // closes c. On a the left entry is disabled, on c the right one.
  return [
    item('pin', t('固定标签', '固定標籤', 'Pin tab'), Pin, () => model.tabs.pinTab(key)),
    item('reference', t('引用到消息', '引用到訊息', 'Reference in message'), Quote, reference),
    item('download', t('下载', '下載', 'Download'), Download, () => path && model.download([path]), {
      disabled: !path,
    }),
    item('edit-markdown', t('编辑 Markdown', '編輯 Markdown', 'Edit Markdown'), Pencil, editMarkdown, {
      disabled: tab.opening || !isMarkdownFile(path ?? ''),
    }),
    item('close', t('关闭标签', '關閉標籤', 'Close tab'), X, close([tab]), { separatorBefore: true }),
    item('close-other', t('关闭其他标签', '關閉其他標籤', 'Close other tabs'), CopyX, close(tabs.toSpliced(at, 1))),
    item(
      'close-left',
      t('关闭左侧标签', '關閉左側標籤', 'Close tabs to the left'),
      ArrowLeftToLine,
      close(tabs.slice(0, at)),
      { disabled: at === 0 },
    ),
    item(
      'close-right',
      t('关闭右侧标签', '關閉右側標籤', 'Close tabs to the right'),
      ArrowRightToLine,
      close(tabs.slice(at + 1)),
      { disabled: at === tabs.length - 1 },
    ),
    item('close-all', t('关闭所有标签', '關閉所有標籤', 'Close all tabs'), ListX, close(tabs)),
  ]
}
