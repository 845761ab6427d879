/*
 * Picks the composer's placeholder from its state, as Simplified Chinese, Traditional Chinese and
 * English. The first check that matches wins, so their order is the priority: a run that waits for
 * an answer asks for that answer, even though it is also busy.
 */
import type { TextTriple } from '@/renderer/research/foundation/messages/locale'
import type { ComposerProps } from './contract'

export const EDIT_MESSAGE: TextTriple = ['编辑消息', '編輯訊息', 'Edit message']

export function placeholderOf({
  editMode,
  messageBlocked,
  operationBusy,
  busy,
  hasSession,
}: ComposerProps): TextTriple {
  if (editMode) return EDIT_MESSAGE
  if (messageBlocked) {
    return [
      '请先完成上方选择，或点击 × 取消本轮…',
      '請先完成上方選擇，或點選 × 取消本輪…',
      'Answer the question above, or press × to cancel this run…',
    ]
  }
  if (operationBusy)
    return ['会话操作进行中，请稍候…', '對話操作進行中，請稍候…', 'A conversation action is under way…']
  if (busy) {
    return [
      '运行中，消息将排队（Enter 发送）…',
      '執行中，訊息將排隊（Enter 傳送）…',
      'Running. Your message will be queued (Enter to send)…',
    ]
  }
  // Must come after the checks above, since a conversation that is running or blocked can have a
  // session too.
  if (hasSession) {
    return [
      '输入 / 引用技能或执行会话操作，输入 @ 引用文件、策略或因子。拖入文件即可上传。',
      '輸入 / 引用技能或執行對話操作，輸入 @ 引用檔案、策略或因子。拖入檔案即可上傳。',
      'Type / for skills and commands, @ for files, strategies or factors. Drop files to upload.',
    ]
  }
  return [
    '请在这里输入问题…（Enter 发送，Shift+Enter 换行）',
    '請在這裡輸入問題…（Enter 傳送，Shift+Enter 換行）',
    'Ask a question… (Enter to send, Shift+Enter for a new line)',
  ]
}
