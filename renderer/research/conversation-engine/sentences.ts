/*
 * Holds the conversation's messages and command names in one table and returns them by name. Each
 * entry carries the same text in three languages, and t receives all three and makes the choice.
 * Callers pass a name instead of text, so wording can change in one place while the compiler
 * checks the names. Commands share the table with errors because a failure notice for a
 * conversation that has been left is headed by the command's name.
 */
import { t } from '@/renderer/research/foundation/i18n'

/** The conversation's own error messages, in zh-CN, zh-TW and en. */
const SENTENCES = {
  otherSession: [
    '返回的会话与当前选择不一致，请重新加载。',
    '傳回的對話與目前選擇不一致，請重新載入。',
    'The service returned another conversation. Reload and try again.',
  ],
  pathChanging: [
    '会话路径正在变化，请稍后重试。',
    '對話路徑正在變更，請稍後重試。',
    'The conversation is changing. Try again shortly.',
  ],
  notCompleted: ['请求未完成，请重试。', '請求未完成，請重試。', 'The request could not be completed. Try again.'],
  operationUnreadable: [
    '会话操作响应无效，请重试原操作。',
    '對話操作回應無效，請重試原操作。',
    'The answer to the conversation action is not valid. Try the same action again.',
  ],
  operationLineLost: [
    '实时进度连接中断，操作可能仍在后台继续；重新打开会话可恢复进度。',
    '即時進度連線中斷，操作可能仍在背景繼續；重新開啟對話可恢復進度。',
    'Live progress was interrupted. The action may still be running; reopen the conversation to see its progress.',
  ],
  operationCancelled: ['会话操作已取消。', '對話操作已取消。', 'The conversation action was cancelled.'],
  operationFailed: ['会话操作失败，请重试。', '對話操作失敗，請重試。', 'The conversation action failed. Try again.'],
  questionMoved: [
    '会话路径已变化，请刷新后重新选择。',
    '對話路徑已變更，請重新整理後再選擇。',
    'The conversation has changed. Refresh and choose again.',
  ],
  answerNotMade: ['回答提交未完成，请重试。', '回答提交未完成，請重試。', 'Your answer was not submitted. Try again.'],
  answerMismatch: [
    '问答响应与当前会话路径不匹配，请刷新后重试。',
    '問答回應與目前對話路徑不符，請重新整理後重試。',
    'The answer belongs to another state of the conversation. Refresh and try again.',
  ],
  pathChanged: [
    '会话路径已变化，请刷新后重试。',
    '對話路徑已變更，請重新整理後重試。',
    'The conversation has changed. Refresh and try again.',
  ],
  operationRunning: [
    '会话操作进行中，请稍后重试。',
    '對話操作進行中，請稍後重試。',
    'Another action is running in this conversation. Try again shortly.',
  ],
  cancelNotMade: ['取消未完成，请重试。', '取消未完成，請重試。', 'Cancelling did not complete. Try again.'],
  targetNotOpen: [
    '新会话尚未准备好，请稍后从会话列表打开。',
    '新對話尚未準備好，請稍後從對話列表開啟。',
    'The new conversation is not ready yet. Open it from the list shortly.',
  ],
  continuedElsewhere: [
    '修改后的消息在新会话中继续。',
    '修改後的訊息在新對話中繼續。',
    'The edited message continues in a new conversation.',
  ],
  openConversation: ['打开会话', '開啟對話', 'Open conversation'],
  compactLater: [
    '请先完成当前对话并恢复上下文，再使用压缩命令。',
    '請先完成目前對話並恢復上下文，再使用壓縮命令。',
    'Finish the current conversation and restore its context before using the compact command.',
  ],
  describeSkill: [
    '请描述需求，再发送以创建个人技能',
    '請描述需求，再傳送以建立個人技能',
    'Describe what you need, then send to create a personal skill',
  ],
  contextNotRestored: [
    '上下文恢复失败，请重试。',
    '上下文恢復失敗，請重試。',
    'The context could not be restored. Try again.',
  ],
  steerTargetGone: [
    '原目标运行已结束或已切换，请恢复原文另发。',
    '原目標執行已結束或已切換，請恢復原文另行傳送。',
    'The run this message was meant for has ended or changed. Restore the text and send it again.',
  ],
  notLoaded: [
    '会话尚未加载，请重新加载后再发送。',
    '對話尚未載入，請重新載入後再傳送。',
    'The conversation has not loaded. Reload it, then send again.',
  ],
  modelNotSaved: [
    '模型配置尚未保存，请重新选择模型后重试。',
    '模型設定尚未儲存，請重新選擇模型後重試。',
    'The model choice has not been saved. Choose the model again and retry.',
  ],
  answerFirst: [
    '请先回答会话中的问题，再发送这条消息。',
    '請先回答對話中的問題，再傳送這則訊息。',
    'Answer the question in the conversation, then send this message.',
  ],
  notSent: [
    '这条消息尚未发送，请确认后再发送。',
    '這則訊息尚未傳送，請確認後再傳送。',
    'This message has not been sent yet. Check it and send it again.',
  ],
  reopened: [
    '页面重新打开后无法确认服务端是否接收；重试会沿用原请求编号。',
    '頁面重新開啟後無法確認伺服器是否收到；重試會沿用原請求編號。',
    'The page was reopened before the service confirmed this message. Retrying keeps its request number, so it is not sent twice.',
  ],
  // The names of commands, as on their buttons.
  stopRun: ['停止运行', '停止執行', 'Stop run'],
  cancelQueued: ['取消排队消息', '取消排隊訊息', 'Cancel queued message'],
  steerQueued: ['立即引导', '立即引導', 'Steer now'],
  resumeQueue: ['继续队列', '繼續佇列', 'Resume queue'],
  editQueued: ['编辑排队消息', '編輯排隊訊息', 'Edit queued message'],
  resend: ['编辑消息', '編輯訊息', 'Edit message'],
  retry: ['重试', '重試', 'Retry'],
  answer: ['提交回答', '提交回答', 'Submit answer'],
  clone: ['复制会话', '複製對話', 'Copy conversation'],
  fork: ['创建分支会话', '建立分支對話', 'Create a branch conversation'],
} as const satisfies Record<string, readonly [string, string, string]>

/**
 * Derived from the table, so a new entry can be used at once, and renaming or removing one fails
 * to compile wherever its name is still written. The satisfies clause above does the same for
 * translations: an entry with two texts, or four, is a type error.
 */
export type SentenceName = keyof typeof SENTENCES

/**
 * Looks the text up on every call and returns a plain string that no longer knows its name. Code
 * that later has to recognise a message compares the text itself, as forgetOnceDone does with
 * state.error, so it should hold on to the string it was given rather than ask again. Tests also
 * compare some of the Chinese texts literally, among them operationRunning and answerMismatch, and
 * need the same change when these are reworded.
 */
export function sentence(name: SentenceName): string {
  // Position alone tells the languages apart. All three are strings, so swapping two of them in an
  // entry would still compile and show up just on screen.
  const [zhCN, zhTW, en] = SENTENCES[name]
  // The arguments go in the table's order: for 'retry' they are 重试, 重試 and Retry.
  return t(zhCN, zhTW, en)
}
