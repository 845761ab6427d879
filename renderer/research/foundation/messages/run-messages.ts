/*
 * Holds the texts for agent runs that failed, were stopped or were refused, keyed by error code,
 * plus notices for compactions that had nothing to do. RUN_ERROR_MESSAGES joins two imported
 * groups with the codes listed here. RUN_NOT_STARTED_MESSAGES gives some of these codes a second
 * wording, which runErrorMessage in lookups.ts picks when the reported text equals it in one of
 * the three languages. lookups.ts also indexes RUN_ERROR_MESSAGES and COMPACTION_NOTICES by zh-CN
 * text on load, so entries that share this text must agree in the other two languages as well.
 */
import type { TextTriple } from './locale'
import { RUN_CONTEXT_ERRORS, RUN_WORKSPACE_ERRORS } from './run-input-messages'

/**
 * The fallback when no cause can be named. For a code that is not listed, such as 'no_such_code',
 * runErrorMessage ignores the server's text and calls localizeDefaultText without an argument; the
 * default there is the zh-CN text at index 0, which is matched against this triple again and read
 * in the current locale. model_request_failed points to the same constant, so a listed failure
 * without a known cause and an unlisted code read alike. The catalog test repeats the zh-CN
 * wording literally and has to change along with it.
 */
export const UNKNOWN_CAUSE: TextTriple = [
  '本次请求未完成，暂时无法确认原因，请稍后重试。',
  '本次要求未完成，暫時無法確認原因，請稍後重試。',
  'The request could not be completed and the cause is unknown. Please try again later.',
]

/**
 * Codes of failed, stopped or rejected agent runs and of the session runtime. Reverse lookups return the first match.
 */
export const RUN_ERROR_MESSAGES = {
  ...RUN_WORKSPACE_ERRORS,
  ...RUN_CONTEXT_ERRORS,
  insufficient_balance: [
    '算力余额不足，请充值后重试。',
    '算力餘額不足，請儲值後重試。',
    'Your Credits balance is too low. Top up and try again.',
  ],
  billing_pending: [
    '此前的费用正在结算，本轮未启动，请稍后重试。',
    '先前的費用正在結算，本輪未啟動，請稍後重試。',
    'Earlier charges are still being settled. This run did not start; try again later.',
  ],
  billing_service_unavailable: [
    '计费服务暂不可用，本轮未启动，请稍后重试。',
    '計費服務暫時無法使用，本輪未啟動，請稍後重試。',
    'The billing service is temporarily unavailable. This run did not start; try again later.',
  ],
  billing_usage_missing: [
    '本轮用量记录缺失，费用暂时无法确认，请联系管理员核对。',
    '本輪用量記錄缺失，目前無法確認費用，請聯絡管理員核對。',
    'Usage records for this run are missing and the charge is unconfirmed. Contact an administrator to review it.',
  ],
  sandbox_lease_expired: [
    '沙箱使用时限已到，本轮已停止，请核对已完成的操作后重试。',
    '沙箱使用時限已到，本輪已停止，請核對已完成的操作後重試。',
    'The sandbox lease has expired. This run was stopped; review completed operations and try again.',
  ],
  sandbox_billing_pending: [
    '沙箱费用正在结算，本轮未启动，请稍后重试。',
    '沙箱費用正在結算，本輪未啟動，請稍後重試。',
    'Sandbox charges are still being settled. This run did not start; try again later.',
  ],
  runtime_state_corrupt: [
    '本轮执行记录损坏，已隔离并停止本轮操作；原始记录已保留供排查。',
    '本輪執行記錄已損毀，操作已隔離並停止；原始記錄已保留供排查。',
    'The run record was corrupted, so the operation was isolated and stopped. The original record was retained for investigation.',
  ],
  runtime_event_log_unavailable: [
    '本轮执行记录暂时无法写入，本轮已停止，请核对已完成的操作后重试。',
    '目前無法寫入本輪執行記錄，本輪已停止，請核對已完成的操作後重試。',
    'The run record could not be written. This run was stopped; review completed operations and try again.',
  ],
  runtime_run_missing: [
    '运行环境中找不到本轮任务，本轮已停止，请核对已完成的操作后重试。',
    '執行環境中找不到本輪任務，本輪已停止，請核對已完成的操作後重試。',
    'The runtime no longer knows this run, so it was stopped. Review completed operations and try again.',
  ],
  runtime_user_input_mismatch: [
    '提交的选择与当前问题不一致，本轮已停止，请刷新会话后重试。',
    '提交的選擇與目前問題不一致，本輪已停止，請重新整理工作階段後重試。',
    'The submitted selection did not match the current question. This run was stopped; refresh the session and try again.',
  ],
  pi_start_failed: [
    '执行程序启动失败，本轮未启动，请稍后重试。',
    '執行程式啟動失敗，本輪未啟動，請稍後重試。',
    'The run process could not be started. This run did not start; try again later.',
  ],
  pi_process_exit: [
    '执行程序意外退出，本轮已停止，请核对已完成的操作后重试。',
    '執行程式意外結束，本輪已停止，請核對已完成的操作後重試。',
    'The run process exited unexpectedly. This run was stopped; review completed operations and try again.',
  ],
  pi_stdin_closed: [
    '与执行程序的连接已中断，本轮已停止，请核对已完成的操作后重试。',
    '與執行程式的連線已中斷，本輪已停止，請核對已完成的操作後重試。',
    'The connection to the run process was lost. This run was stopped; review completed operations and try again.',
  ],
  runtime_restarted: [
    '运行环境已重启，本轮已停止，请核对已完成的操作后重试。',
    '執行環境已重新啟動，本輪已停止，請核對已完成的操作後重試。',
    'The runtime was restarted. This run was stopped; review completed operations and try again.',
  ],
  runtime_response_invalid: [
    '运行环境响应异常，本轮已停止，请稍后重试。',
    '執行環境回應異常，本輪已停止，請稍後重試。',
    'The runtime returned an invalid response. This run was stopped; try again later.',
  ],
  runtime_configuration_failed: [
    '运行环境配置失败，本轮未启动，请稍后重试；若持续出现，请联系管理员。',
    '執行環境設定失敗，本輪未啟動，請稍後重試；若持續出現，請聯絡管理員。',
    'The runtime could not be configured. This run did not start; try again later. If this continues, contact an administrator.',
  ],
  runtime_initialization_failed: [
    '运行环境初始化失败，本轮未启动，请稍后重试；若持续出现，请联系管理员。',
    '執行環境初始化失敗，本輪未啟動，請稍後重試；若持續出現，請聯絡管理員。',
    'The runtime could not be initialized. This run did not start; try again later. If this continues, contact an administrator.',
  ],
  skill_reload_failed: [
    '技能重新加载失败，本轮未启动，请稍后重试。',
    '技能重新載入失敗，本輪未啟動，請稍後重試。',
    'Skills could not be reloaded. This run did not start; try again later.',
  ],
  gateway_timeout: [
    '模型网关响应超时，请稍后重试。',
    '模型閘道回應逾時，請稍後重試。',
    'The model gateway timed out. Please try again later.',
  ],
  model_service_timeout: [
    '模型服务响应超时，本轮已停止，请稍后重试或切换模型。',
    '模型服務回應逾時，本輪已停止，請稍後重試或切換模型。',
    'The model service timed out. This run was stopped; try again later or switch models.',
  ],
  model_connection_failed: [
    '模型服务连接失败，本轮已停止，请稍后重试或切换模型。',
    '模型服務連線失敗，本輪已停止，請稍後重試或切換模型。',
    'The model service could not be reached. This run was stopped; try again later or switch models.',
  ],
  model_rate_limited: [
    '模型请求过于频繁，本轮已停止，请稍后重试或切换模型。',
    '模型要求過於頻繁，本輪已停止，請稍後重試或切換模型。',
    'The model received too many requests. This run was stopped; try again later or switch models.',
  ],
  model_service_unavailable: [
    '模型服务暂不可用，本轮已停止，请稍后重试或切换模型。',
    '模型服務暫時無法使用，本輪已停止，請稍後重試或切換模型。',
    'The model service is temporarily unavailable. This run was stopped; try again later or switch models.',
  ],
  model_configuration_error: [
    '当前模型配置异常或已停用，请切换模型后重试。',
    '目前模型設定異常或已停用，請切換模型後重試。',
    'The current model is misconfigured or no longer offered. Switch models and try again.',
  ],
  context_limit_exceeded: [
    '当前会话内容超出模型限制，请压缩上下文或新建会话。',
    '目前工作階段內容超出模型限制，請壓縮上下文或建立新工作階段。',
    'The session exceeds the model context limit. Compact the context or start a new session.',
  ],
  sandbox_connection_failed: [
    '沙箱连接失败，本轮已停止，请稍后重试。',
    '沙箱連線失敗，本輪已停止，請稍後重試。',
    'The sandbox could not be reached. This run was stopped; try again later.',
  ],
  sandbox_capacity_timeout: [
    '等待沙箱资源超时，本轮未启动，请稍后重试。',
    '等待沙箱資源逾時，本輪未啟動，請稍後重試。',
    'No sandbox became available in time. This run did not start; try again later.',
  ],
  runtime_command_timeout: [
    '会话操作执行超时，结果尚未确认，请刷新会话后核对。',
    '工作階段操作執行逾時，結果尚未確認，請重新整理工作階段後核對。',
    'The session action timed out and its result is unconfirmed. Refresh the session to check it.',
  ],
  runtime_command_failed: [
    '会话操作执行失败，请稍后重试。',
    '工作階段操作執行失敗，請稍後重試。',
    'The session action failed. Please try again later.',
  ],
  runtime_feature_unsupported: [
    '当前运行环境不支持此操作，请联系管理员更新运行环境。',
    '目前執行環境不支援此操作，請聯絡管理員更新執行環境。',
    'The current runtime does not support this action. Contact an administrator to update the runtime.',
  ],
  session_fork_anchor_unavailable: [
    '无法从所选位置创建分支，请选择其他轮次后重试。',
    '無法從所選位置建立分支，請選擇其他輪次後重試。',
    'A branch cannot be created from the selected position. Choose another turn and try again.',
  ],
  runtime_session_operations_unsupported: [
    '当前运行环境不支持复制会话或创建分支，请联系管理员更新运行环境。',
    '目前執行環境不支援複製對話或建立分支，請聯絡管理員更新執行環境。',
    'The current runtime cannot clone or branch conversations. Contact an administrator to update the runtime.',
  ],
  run_interrupted: [
    '本轮运行意外中断，请核对已完成的操作后重试。',
    '本輪執行意外中斷，請核對已完成的操作後重試。',
    'This run was interrupted. Review completed operations and try again.',
  ],
  TASK_OUTPUTS_UNSUPPORTED: [
    '当前运行环境不支持保存任务产物，本轮未启动，请联系管理员更新运行环境。',
    '目前執行環境不支援儲存任務產物，本輪未啟動，請聯絡管理員更新執行環境。',
    'The current runtime cannot save task outputs. This run did not start; contact an administrator to update the runtime.',
  ],
  ARTIFACT_REUSE_UNSUPPORTED: [
    '当前运行环境不支持沿用已有产物，本轮未启动，请联系管理员更新运行环境。',
    '目前執行環境不支援沿用既有產物，本輪未啟動，請聯絡管理員更新執行環境。',
    'The current runtime cannot reuse existing artifacts. This run did not start; contact an administrator to update the runtime.',
  ],
  sandbox_not_provisioned: [
    '沙箱尚未准备就绪，本轮未启动，请稍后重试。',
    '沙箱尚未準備就緒，本輪未啟動，請稍後重試。',
    'The sandbox is not ready yet. This run did not start; try again later.',
  ],
  sandbox_runtime_image_mismatch: [
    '沙箱镜像与 Worker 版本不匹配，本轮未启动，请联系管理员更新运行环境。',
    '沙箱映像與 Worker 版本不相符，本輪未啟動，請聯絡管理員更新執行環境。',
    'The sandbox image does not match the worker version. This run did not start; contact an administrator to update the runtime.',
  ],
  sandbox_runtime_credential_mismatch: [
    '沙箱凭证与 Worker 不匹配，本轮未启动，请联系管理员更新运行环境。',
    '沙箱憑證與 Worker 不相符，本輪未啟動，請聯絡管理員更新執行環境。',
    'The sandbox credentials do not match the worker. This run did not start; contact an administrator to update the runtime.',
  ],
  model_request_failed: UNKNOWN_CAUSE,
  run_deadline_exceeded: [
    '本轮运行已达到时长上限，已停止执行，请核对已完成的操作。',
    '本輪執行已達時長上限，已停止執行，請核對已完成的操作。',
    'This run reached its time limit and was stopped. Review completed operations.',
  ],
} satisfies Record<string, TextTriple>

/**
 * The codes that isRunErrorCode accepts, both imported groups included; upper and lower case
 * count. The type also keys the partial record below, so a not-started variant can only be given
 * for a code that has a main text, and runErrorMessage has to expect undefined for the codes
 * without one. Some codes exist in API_MESSAGES too, with other wording: billing_pending there
 * only says that earlier charges are being settled, while here it adds that the run did not start.
 * The table has to be chosen by context, not by code alone.
 */
export type RunErrorCode = keyof typeof RUN_ERROR_MESSAGES

/** The same codes when the run was refused before it began. */
export const RUN_NOT_STARTED_MESSAGES: Partial<Record<RunErrorCode, TextTriple>> = {
  WORKSPACE_GRANT_REJECTED: [
    '工作区执行许可已失效，本轮未启动。',
    '工作區執行許可已失效，本輪未啟動。',
    'The workspace execution grant has expired. This run did not start.',
  ],
  WORKSPACE_EXECUTION_TIMEOUT: [
    '工作区执行校验超时，本轮未启动，请稍后重试。',
    '工作區執行驗證逾時，本輪未啟動，請稍後重試。',
    'Workspace execution validation timed out. This run did not start; try again later.',
  ],
  WORKSPACE_EXECUTION_UNAVAILABLE: [
    '工作区服务暂不可用，本轮未启动，请稍后重试。',
    '工作區服務暫時無法使用，本輪未啟動，請稍後重試。',
    'The workspace service is temporarily unavailable. This run did not start; try again later.',
  ],
  WORKSPACE_EXECUTION_AUTH_FAILED: [
    '工作区服务身份校验失败，本轮未启动，请联系管理员。',
    '工作區服務身分驗證失敗，本輪未啟動，請聯絡管理員。',
    'Workspace service authentication failed. This run did not start; contact an administrator.',
  ],
  WORKSPACE_EXECUTION_PROTOCOL_ERROR: [
    '工作区服务响应异常，本轮未启动，请联系管理员。',
    '工作區服務回應異常，本輪未啟動，請聯絡管理員。',
    'The workspace service returned an invalid response. This run did not start; contact an administrator.',
  ],
}

/** A compaction that had nothing to do. */
export const COMPACTION_NOTICES = {
  context_too_short: [
    '当前上下文较短，无需压缩。',
    '目前上下文較短，無需壓縮。',
    'The current context is short; compaction is not needed.',
  ],
  context_already_compacted: [
    '当前上下文无需再次压缩。',
    '目前上下文無需再次壓縮。',
    'The current context does not need to be compacted again.',
  ],
} satisfies Record<string, TextTriple>
