import type { TextTriple } from './locale'

/** Run errors that come from a message's references or from the workspace. */
export const RUN_WORKSPACE_ERRORS = {
  workspace_reference_unavailable: [
    '引用的文件或目录已不可用，本轮未启动，请移除或重新选择后重试。',
    '引用的檔案或目錄已無法使用，本輪未啟動，請移除或重新選擇後重試。',
    'A referenced file or folder is no longer available. This run did not start; remove it or select it again and retry.',
  ],
  runtime_workspace_references_unsupported: [
    '当前运行环境不支持引用工作区文件，本轮未启动，请移除引用后重试。',
    '目前執行環境不支援引用工作區檔案，本輪未啟動，請移除引用後重試。',
    'The current runtime does not support workspace references. This run did not start; remove the references and try again.',
  ],
  workspace_image_model_required: [
    '当前模型不支持图片分析，本轮未启动，请切换到支持图片的模型后重试。',
    '目前模型不支援圖片分析，本輪未啟動，請切換至支援圖片的模型後重試。',
    'The current model cannot analyze images. This run did not start; switch to a model that supports images and try again.',
  ],
  runtime_workspace_images_unsupported: [
    '当前运行环境不支持图片分析，本轮未启动，请移除图片后重试。',
    '目前執行環境不支援圖片分析，本輪未啟動，請移除圖片後重試。',
    'The current runtime does not support image analysis. This run did not start; remove the images and try again.',
  ],
  workspace_image_too_large: [
    '图片已保存，但超出图片分析限制（单图 20 MiB，每条消息合计 40 MiB），请缩小或减少图片后重试。',
    '圖片已儲存，但超出圖片分析限制（單張 20 MiB，每則訊息合計 40 MiB），請縮小或減少圖片後重試。',
    'The image was saved but exceeds the analysis limit (20 MiB per image, 40 MiB per message). Resize or remove images and try again.',
  ],
  workspace_image_invalid: [
    '图片已保存，但文件已损坏或格式不受支持，请更换图片后重试。',
    '圖片已儲存，但檔案已損毀或格式不受支援，請更換圖片後重試。',
    'The image was saved but is damaged or in an unsupported format. Replace it and try again.',
  ],
  workspace_image_read_failed: [
    '图片暂时无法读取，本轮未启动，请稍后重试。',
    '目前無法讀取圖片，本輪未啟動，請稍後重試。',
    'The image could not be read. This run did not start; try again later.',
  ],
  workspace_reference_command_unsupported: [
    '会话操作不支持引用工作区文件，请移除引用后重试。',
    '工作階段操作不支援引用工作區檔案，請移除引用後重試。',
    'Session actions do not support workspace references. Remove the references and try again.',
  ],
  workspace_execution_unsupported: [
    '当前运行环境不支持在工作区中执行，本轮未启动，请联系管理员更新运行环境。',
    '目前執行環境不支援在工作區中執行，本輪未啟動，請聯絡管理員更新執行環境。',
    'The current runtime cannot execute in the workspace. This run did not start; contact an administrator to update the runtime.',
  ],
  skill_layout_unsupported: [
    '当前运行环境不支持现有的技能目录，本轮未启动，请联系管理员更新运行环境。',
    '目前執行環境不支援現有的技能目錄，本輪未啟動，請聯絡管理員更新執行環境。',
    'The current runtime does not support the skill folder layout. This run did not start; contact an administrator to update the runtime.',
  ],
  WORKSPACE_GRANT_REJECTED: [
    '工作区执行许可已失效，本轮已停止。',
    '工作區執行許可已失效，本輪已停止。',
    'The workspace execution grant has expired. This run was stopped.',
  ],
  WORKSPACE_EXECUTION_TIMEOUT: [
    '工作区执行校验超时，本轮已停止，请稍后重试。',
    '工作區執行驗證逾時，本輪已停止，請稍後重試。',
    'Workspace execution validation timed out. This run was stopped; try again later.',
  ],
  WORKSPACE_EXECUTION_UNAVAILABLE: [
    '工作区服务暂不可用，本轮已停止，请稍后重试。',
    '工作區服務暫時無法使用，本輪已停止，請稍後重試。',
    'The workspace service is temporarily unavailable. This run was stopped; try again later.',
  ],
  WORKSPACE_EXECUTION_AUTH_FAILED: [
    '工作区服务身份校验失败，本轮已停止，请联系管理员。',
    '工作區服務身分驗證失敗，本輪已停止，請聯絡管理員。',
    'Workspace service authentication failed. This run was stopped; contact an administrator.',
  ],
  WORKSPACE_EXECUTION_PROTOCOL_ERROR: [
    '工作区服务响应异常，本轮已停止，请联系管理员。',
    '工作區服務回應異常，本輪已停止，請聯絡管理員。',
    'The workspace service returned an invalid response. This run was stopped; contact an administrator.',
  ],
} satisfies Record<string, TextTriple>

/** Run errors that come from the session's saved context. */
export const RUN_CONTEXT_ERRORS = {
  SESSION_CONTEXT_MISSING: [
    '本轮因会话历史缺失而停止，系统将自动尝试恢复；本轮不会自动重跑。',
    '本輪因工作階段歷史缺失而停止，系統將自動嘗試復原；本輪不會自動重跑。',
    'This run stopped because session history was missing. The system will try to restore it; this run will not restart automatically.',
  ],
  SESSION_CONTEXT_CORRUPT: [
    '本轮因会话历史损坏而停止，系统将自动尝试恢复；本轮不会自动重跑。',
    '本輪因工作階段歷史損毀而停止，系統將自動嘗試復原；本輪不會自動重跑。',
    'This run stopped because session history was corrupted. The system will try to restore it; this run will not restart automatically.',
  ],
  SESSION_CONTEXT_MISMATCH: [
    '本轮因会话历史与当前会话不一致而停止，系统将自动尝试恢复；本轮不会自动重跑。',
    '本輪因工作階段歷史與目前工作階段不一致而停止，系統將自動嘗試復原；本輪不會自動重跑。',
    'This run stopped because session history did not match the session. The system will try to restore it; this run will not restart automatically.',
  ],
  context_contract_invalid: [
    '会话上下文格式异常，本轮已停止，请联系管理员。',
    '工作階段上下文格式異常，本輪已停止，請聯絡管理員。',
    'The session context has an invalid format. This run was stopped; contact an administrator.',
  ],
  SESSION_CHECKPOINT_PENDING: [
    '会话备份将在后台继续处理。',
    '工作階段備份將在背景繼續處理。',
    'The session backup will continue in the background.',
  ],
  SESSION_CONTEXT_UNAVAILABLE: [
    '会话历史暂时无法读取，本轮未启动，请稍后重试。',
    '目前無法讀取工作階段歷史，本輪未啟動，請稍後重試。',
    'Session history could not be read. This run did not start; try again later.',
  ],
  SESSION_CONTEXT_UNSUPPORTED: [
    '当前运行环境不支持恢复会话历史，本轮未启动，请联系管理员更新运行环境。',
    '目前執行環境不支援復原工作階段歷史，本輪未啟動，請聯絡管理員更新執行環境。',
    'The current runtime cannot restore session history. This run did not start; contact an administrator to update the runtime.',
  ],
  runtime_continuation_unsupported: [
    '当前运行环境不支持继续未完成的任务，本轮未启动，请联系管理员更新运行环境。',
    '目前執行環境不支援繼續未完成的任務，本輪未啟動，請聯絡管理員更新執行環境。',
    'The current runtime cannot continue unfinished tasks. This run did not start; contact an administrator to update the runtime.',
  ],
  runtime_compaction_unsupported: [
    '当前运行环境不支持压缩上下文，请新建会话，或联系管理员更新运行环境。',
    '目前執行環境不支援壓縮上下文，請建立新工作階段，或聯絡管理員更新執行環境。',
    'The current runtime does not support context compaction. Start a new session, or contact an administrator to update the runtime.',
  ],
  pi_compaction_config_failed: [
    '上下文压缩设置未能生效，本轮未启动，请稍后重试。',
    '上下文壓縮設定未能生效，本輪未啟動，請稍後重試。',
    'The context compaction settings could not be applied. This run did not start; try again later.',
  ],
  pi_continuation_failed: [
    '任务未能继续执行，本轮已停止，请核对已完成的操作后重试。',
    '任務未能繼續執行，本輪已停止，請核對已完成的操作後重試。',
    'The task could not be continued. This run was stopped; review completed operations and try again.',
  ],
  pi_continuation_uncertain: [
    '暂时无法确认任务是否已继续执行，本轮已停止，请先核对已完成的操作，再决定是否重试。',
    '目前無法確認任務是否已繼續執行，本輪已停止，請先核對已完成的操作，再決定是否重試。',
    'It is unclear whether the task was continued. This run was stopped; review completed operations before trying again.',
  ],
} satisfies Record<string, TextTriple>
