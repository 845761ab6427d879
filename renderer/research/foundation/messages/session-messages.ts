/*
 * Holds the user-facing texts for session errors and states in three languages, plus a way back
 * from an uncoded service message to a code. A known code indexes the text table directly, while a
 * message without a code can be matched as a whole in the phrase table, and the code found there
 * leads to the same texts. For example, 'session is already running' gives 'session_busy', whose
 * English text asks the user to wait for the task and the queue. The tables are built once at
 * load, so RUN_ERROR_MESSAGES must already be initialized when this module runs; an import cycle
 * would break that.
 */
import type { TextTriple } from './locale'
import { RUN_ERROR_MESSAGES } from './run-messages'

/** Errors and states of the session API; codes that are also run errors share their texts. */
export const SESSION_API_TEXTS = {
  PROJECT_MAINTENANCE: [
    '服务正在维护，请稍后重试。',
    '服務正在維護，請稍後重試。',
    'The service is under maintenance. Please try again later.',
  ],
  workspace_image_model_required: RUN_ERROR_MESSAGES.workspace_image_model_required,
  runtime_workspace_images_unsupported: RUN_ERROR_MESSAGES.runtime_workspace_images_unsupported,
  workspace_image_too_large: RUN_ERROR_MESSAGES.workspace_image_too_large,
  workspace_image_invalid: RUN_ERROR_MESSAGES.workspace_image_invalid,
  workspace_image_read_failed: RUN_ERROR_MESSAGES.workspace_image_read_failed,
  SESSION_CONTEXT_RECOVERING: [
    '会话正在恢复，完成后即可继续。',
    '工作階段正在復原，完成後即可繼續。',
    'The session is being restored. You can continue when it is ready.',
  ],
  SESSION_CONTEXT_RECOVERY_REQUIRED: [
    '会话历史需要恢复，请先恢复会话后继续。',
    '工作階段歷史需要復原，請先復原工作階段再繼續。',
    'Session history must be restored before you can continue.',
  ],
  SESSION_ALREADY_ACTIVE: [
    '当前任务正在执行，你可以先将消息加入队列。',
    '目前任務正在執行，你可以先將訊息加入佇列。',
    'A task is running. You can add your message to the queue.',
  ],
  session_busy: [
    '请等待当前任务和消息队列处理完成，再执行此操作。',
    '請等待目前任務和訊息佇列處理完成，再執行此操作。',
    'Wait for the current task and message queue to finish before continuing.',
  ],
  session_waiting_user_input: [
    '请先完成当前选择，再执行此操作。',
    '請先完成目前的選擇，再執行此操作。',
    'Complete the current selection before continuing.',
  ],
  session_command_needs_history: [
    '请先完成一轮对话，再使用此操作。',
    '請先完成一輪對話，再使用此操作。',
    'Complete a conversation turn before using this action.',
  ],
  session_clone_history_unavailable: [
    '请先完成一轮对话，再复制会话。',
    '請先完成一輪對話，再複製對話。',
    'Complete a conversation turn before cloning the conversation.',
  ],
  session_command_running: [
    '会话操作正在执行中，你可以先将消息加入队列。',
    '工作階段操作正在執行中，你可以先將訊息加入佇列。',
    'A session action is running. You can add your message to the queue.',
  ],
  session_queue_updating: [
    '消息队列正在更新，请稍后重试。',
    '訊息佇列正在更新，請稍後重試。',
    'The message queue is updating. Please try again later.',
  ],
  message_delivery_started: [
    '消息已开始处理，暂时无法修改或取消。',
    '訊息已開始處理，目前無法修改或取消。',
    'Message processing has started. It can no longer be changed or cancelled.',
  ],
  session_no_active_run: [
    '当前没有正在运行的任务。',
    '目前沒有正在執行的任務。',
    'There is no task currently running.',
  ],
  session_path_changed: [
    '会话历史已更新，请刷新后重新操作。',
    '工作階段歷史已更新，請重新整理後再操作。',
    'Session history has changed. Refresh before continuing.',
  ],
  message_read_only: [
    '这条消息属于只读历史，无法编辑。',
    '這則訊息屬於唯讀歷史，無法編輯。',
    'This message is part of read-only history and cannot be edited.',
  ],
  message_not_latest: [
    '仅支持编辑最后一条用户消息，请刷新会话后重试。',
    '僅支援編輯最後一則使用者訊息，請重新整理工作階段後重試。',
    'Only the latest user message can be edited. Refresh the session and try again.',
  ],
  message_retry_unavailable: [
    '当前提问暂时无法原位重试，请刷新会话后再试。',
    '目前無法在原位置重試此提問，請重新整理工作階段後重試。',
    'This question cannot be retried in place right now. Refresh the session and try again.',
  ],
  message_retry_not_latest: [
    '后续已有新消息，只能重试最后一轮失败的提问。',
    '後續已有新訊息，只能重試最後一輪失敗的提問。',
    'Newer messages exist. Only the last failed turn can be retried.',
  ],
  message_retry_history_unavailable: [
    '原生会话历史暂时无法可靠定位，请稍后重试。',
    '目前無法可靠定位原生工作階段歷史，請稍後重試。',
    'The original session history could not be located reliably. Please try again later.',
  ],
  message_retry_input_changed: [
    '原提问或文件引用已变化，请刷新会话后再试。',
    '原始提問或檔案引用已變更，請重新整理工作階段後重試。',
    'The original question or file references have changed. Refresh the session and try again.',
  ],
  session_not_found: [
    '会话不存在或已被删除，请返回会话列表。',
    '工作階段不存在或已刪除，請返回工作階段清單。',
    'The session does not exist or has been deleted. Return to the session list.',
  ],
  message_not_found: [
    '这条消息已不存在，请刷新会话后查看。',
    '這則訊息已不存在，請重新整理工作階段後查看。',
    'This message no longer exists. Refresh the session to view it.',
  ],
  invalid_session_input: [
    '提交的信息不完整或格式不正确，请检查后重试。',
    '提交的資訊不完整或格式不正確，請檢查後重試。',
    'Some submitted information is missing or invalid. Check it and try again.',
  ],
  session_request_conflict: [
    '本次发送的信息已变化，请刷新后核对消息是否已发送。',
    '本次傳送的資訊已變更，請重新整理並確認訊息是否已傳送。',
    'The submitted message has changed. Refresh and check whether it was sent.',
  ],
  session_live_unavailable: [
    '实时消息暂时无法读取，请稍后重新打开会话查看；任务仍可能在后台执行。',
    '目前無法讀取即時訊息，請稍後重新開啟工作階段查看；任務仍可能在背景執行。',
    'Live messages are temporarily unavailable. Reopen the session later; the task may still be running in the background.',
  ],
  session_fork_anchor_unavailable: RUN_ERROR_MESSAGES.session_fork_anchor_unavailable,
  runtime_session_operations_unsupported: RUN_ERROR_MESSAGES.runtime_session_operations_unsupported,
  model_configuration_error: RUN_ERROR_MESSAGES.model_configuration_error,
  SESSION_CHECKPOINT_PENDING: RUN_ERROR_MESSAGES.SESSION_CHECKPOINT_PENDING,
} satisfies Record<string, TextTriple>

/**
 * `satisfies` checks the shape of the table but keeps its literal keys, so this is a union of the
 * codes; a `Record<string, TextTriple>` annotation would widen it to string. The phrase table's
 * values are checked against this union, so removing a code that a phrase still names fails to
 * compile. `Object.fromEntries` loses the keys, hence the cast on the zh-CN table, which takes
 * position 0 of each triple. Phrases must match character for character, including full-width
 * commas: a reworded service message finds nothing and gives undefined, although the declared type
 * says SessionApiCode.
 */
export type SessionApiCode = keyof typeof SESSION_API_TEXTS

/** The zh-CN texts alone, for errors that carry the text itself and are localized when shown. */
export const SESSION_API_MESSAGES = Object.fromEntries(
  Object.entries(SESSION_API_TEXTS).map(([code, [zhCN]]) => [code, zhCN]),
) as Record<SessionApiCode, string>

/** The service's exact messages for errors without a code. */
export const SESSION_SERVER_PHRASES: Record<string, SessionApiCode> = {
  '会话有执行中任务或待处理队列，请等待结束': 'session_busy',
  '请等待当前任务和队列处理完成，再使用会话命令': 'session_busy',
  'session is already running': 'session_busy',
  '请先完成一轮对话，再使用会话命令': 'session_command_needs_history',
  '会话命令执行中，请使用排队发送': 'session_command_running',
  '会话队列正在更新，请稍后重试': 'session_queue_updating',
  '会话队列锁已失效，请重试': 'session_queue_updating',
  '消息已开始投递，无法取消': 'message_delivery_started',
  '消息已开始处理，无法改为引导': 'message_delivery_started',
  当前没有可引导的运行任务: 'session_no_active_run',
  '会话路径已变化，请重新发送': 'session_path_changed',
  '会话路径已变化，请刷新后重新编辑': 'session_path_changed',
  '会话路径已更新，请重新加载': 'session_path_changed',
  当前运行与会话路径不一致: 'session_path_changed',
  只读继承上下文不可编辑: 'message_read_only',
  'session not found': 'session_not_found',
  'message not found': 'message_not_found',
  'text must not be blank': 'invalid_session_input',
  'unknown model': 'model_configuration_error',
  'request_id already used with different text': 'session_request_conflict',
  'request_id already used with different workspace references': 'session_request_conflict',
  'request_id already used with different message': 'session_request_conflict',
  'request_id already used with different resend input': 'session_request_conflict',
  'live output temporarily unavailable; reconnect to resume': 'session_live_unavailable',
}
