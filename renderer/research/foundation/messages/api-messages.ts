/*
 * Holds the fixed user-facing texts of the general catalog, each as a triple of simplified
 * Chinese, traditional Chinese and English, and merges them with the workspace texts into
 * API_MESSAGES. A text is read by key through apiMessage, which picks the language at that moment.
 * The other direction works too: lookups.ts walks API_MESSAGES once on load and maps each text to
 * the first entry that contains it, so the order of the spreads and of the entries matters. The
 * catalog tests expect sanitizeServerMessage to return each text unchanged, so new wording has to
 * pass that function as well.
 */
import type { TextTriple } from './locale'
import { WORKSPACE_MESSAGES } from './workspace-messages'

/**
 * The satisfies clause checks that each entry is a full triple and still keeps the literal keys,
 * which a Record<string, TextTriple> annotation would widen to string. The position in the triple
 * decides the language: index 0 is zh-CN, 1 is zh-TW, 2 is en. Several entries cover one cause at
 * different scope: insufficient_balance is general, insufficient_balance_short leaves out the
 * advice, and factor_balance_blocked and strategy_balance_blocked add what did not start. Their
 * wording has to stay distinct, or a reverse lookup of a shared text would lead to the earlier
 * entry.
 */
const CLIENT_AND_BILLING_MESSAGES = {
  default_request: [
    '操作未完成，请稍后重试。',
    '操作未完成，請稍後重試。',
    'The request could not be completed. Please try again later.',
  ],
  request_failed: ['请求失败，请稍后重试。', '要求失敗，請稍後重試。', 'The request failed. Please try again later.'],
  sign_in_check_timeout: [
    '登录检查超时，请重试。',
    '登入檢查逾時，請重試。',
    'Checking your sign-in took too long. Please try again.',
  ],
  maintenance: [
    '服务正在维护，请稍后重试。',
    '服務正在維護，請稍後重試。',
    'The service is under maintenance. Please try again later.',
  ],
  maintenance_conflict: [
    '服务正在维护，本次操作未执行，请稍后刷新并重试。',
    '服務正在維護，本次操作未執行，請稍後重新整理並重試。',
    'The service is under maintenance and the operation was not carried out. Refresh and try again later.',
  ],
  auth_service_unavailable: [
    '登录服务暂不可用，请稍后重试。',
    '登入服務暫時無法使用，請稍後重試。',
    'The sign-in service is temporarily unavailable. Please try again later.',
  ],
  insufficient_balance: [
    '算力余额不足，请充值后重试。',
    '算力餘額不足，請儲值後重試。',
    'Your Credits balance is too low. Top up and try again.',
  ],
  insufficient_balance_short: ['算力余额不足', '算力餘額不足', 'Insufficient Credits'],
  positive_balance_required: [
    '算力余额须大于 0，请充值后重试。',
    '算力餘額須大於 0，請儲值後重試。',
    'A positive Credits balance is required. Top up and try again.',
  ],
  balance_read_failed: [
    '算力余额暂时无法读取，请稍后重试。',
    '目前無法讀取算力餘額，請稍後重試。',
    'Your Credits balance could not be read. Please try again later.',
  ],
  billing_pending: [
    '此前的费用正在结算，请稍后重试。',
    '先前的費用正在結算，請稍後重試。',
    'Earlier charges are still being settled. Please try again later.',
  ],
  billing_service_unavailable: [
    '计费服务暂不可用，请稍后重试。',
    '計費服務暫時無法使用，請稍後重試。',
    'The billing service is temporarily unavailable. Please try again later.',
  ],
  run_billing_pending: [
    '此前的运行费用正在结算，本次运行未启动，请稍后重试。',
    '先前的執行費用正在結算，本次執行未啟動，請稍後重試。',
    'Charges of an earlier run are still being settled. This run did not start; try again later.',
  ],
  run_billing_unavailable: [
    '计费服务暂不可用，本次运行未启动，请稍后重试。',
    '計費服務暫時無法使用，本次執行未啟動，請稍後重試。',
    'The billing service is temporarily unavailable. This run did not start; try again later.',
  ],
  factor_balance_blocked: [
    '算力余额不足，因子分析未启动，请充值后重试。',
    '算力餘額不足，因子分析未啟動，請儲值後重試。',
    'Your Credits balance is too low. The factor analysis did not start; top up and try again.',
  ],
  factor_billing_blocked: [
    '计费服务暂不可用，因子分析未启动，请稍后重试。',
    '計費服務暫時無法使用，因子分析未啟動，請稍後重試。',
    'The billing service is temporarily unavailable. The factor analysis did not start; try again later.',
  ],
  strategy_balance_blocked: [
    '算力余额不足，策略回测未启动，请充值后重试。',
    '算力餘額不足，策略回測未啟動，請儲值後重試。',
    'Your Credits balance is too low. The backtest did not start; top up and try again.',
  ],
  strategy_billing_blocked: [
    '计费服务暂不可用，策略回测未启动，请稍后重试。',
    '計費服務暫時無法使用，策略回測未啟動，請稍後重試。',
    'The billing service is temporarily unavailable. The backtest did not start; try again later.',
  ],
  tuning_rerun_active: [
    '该调优批次仍在运行，请等待结束后再重新运行。',
    '該調優批次仍在執行，請等待結束後再重新執行。',
    'This tuning batch is still running. Wait for it to finish before running it again.',
  ],
  tuning_rerun_unavailable: [
    '该调优批次无法重新运行，请发起新的调优。',
    '該調優批次無法重新執行，請發起新的調優。',
    'This tuning batch cannot be run again. Start a new one.',
  ],
  billing_usage_missing: [
    '用量记录缺失，费用暂时无法确认，请联系管理员核对。',
    '用量記錄缺失，目前無法確認費用，請聯絡管理員核對。',
    'Usage records are missing and the charge is unconfirmed. Contact an administrator to review it.',
  ],
  network_error: [
    '网络连接暂时不可用，请检查网络后重试。',
    '網路連線暫時無法使用，請檢查網路後重試。',
    'The network connection is unavailable. Check your connection and try again.',
  ],
  invalid_response: [
    '服务响应暂时无法读取，请稍后重试。',
    '服務回應暫時無法讀取，請稍後重試。',
    'The service response could not be read. Please try again later.',
  ],
  live_result_unavailable: [
    '运行结果暂时无法读取，请稍后重试。',
    '執行結果暫時無法讀取，請稍後重試。',
    'The run results are temporarily unavailable. Please try again later.',
  ],
  timeout: ['请求超时，请稍后重试。', '要求逾時，請稍後重試。', 'The request timed out. Please try again later.'],
  validation: [
    '提交的信息不完整或格式不正确，请检查后重试。',
    '提交的資訊不完整或格式不正確，請檢查後重試。',
    'Some submitted information is missing or invalid. Check it and try again.',
  ],
  unauthorized: [
    '登录已失效，请重新登录。',
    '登入已失效，請重新登入。',
    'Your session has expired. Please sign in again.',
  ],
  forbidden: ['没有权限执行此操作。', '沒有權限執行此操作。', 'You do not have permission to perform this action.'],
} satisfies Record<string, TextTriple>

/**
 * Two entries may share a text only if they share all three. conflict and version_conflict do:
 * their common zh-CN text is stored for conflict, which comes first, and version_conflict is
 * skipped, but the result reads the same in each language. If the English of version_conflict
 * alone were changed, its Chinese text would still lead to the English of conflict, and the test
 * that translates each catalog text would fail. This group is spread last, so for an equal text
 * the earlier groups win the reverse lookup, while for an equal key the value given here would
 * win.
 */
const STATUS_AND_MARKET_MESSAGES = {
  not_found: [
    '请求的内容不存在或已被删除。',
    '要求的內容不存在或已被刪除。',
    'The requested item does not exist or has been deleted.',
  ],
  conflict: [
    '内容已更新，请刷新后重试。',
    '內容已更新，請重新整理後重試。',
    'The content has changed. Refresh and try again.',
  ],
  payload_too_large: [
    '文件或提交内容超过大小限制。',
    '檔案或提交內容超出大小限制。',
    'The file or submitted content exceeds the size limit.',
  ],
  rate_limited: [
    '请求过于频繁，请稍后重试。',
    '要求過於頻繁，請稍後重試。',
    'Too many requests. Please try again later.',
  ],
  market_parameters: [
    '运行参数与所选市场不一致，请检查后重试。',
    '執行參數與所選市場不一致，請檢查後重試。',
    'The run parameters do not match the selected market. Check them and try again.',
  ],
  market_not_supported: [
    '当前版本不支持所选市场，请选择其他市场。',
    '目前版本不支援所選市場，請選擇其他市場。',
    'This edition does not support the selected market. Choose another market.',
  ],
  market_busy: [
    '行情数据读取繁忙，暂时无法加载。请稍后点击“重试”；若持续出现，请联系管理员。',
    '行情資料讀取忙碌，暫時無法載入。請稍後點擊「重試」；若持續出現，請聯絡管理員。',
    'Market data reads are busy and could not be loaded. Click Retry shortly; if this continues, contact an administrator.',
  ],
  market_timeout: [
    '行情数据读取超时，暂时无法加载。请稍后点击“重试”；若持续出现，请联系管理员。',
    '行情資料讀取逾時，暫時無法載入。請稍後點擊「重試」；若持續出現，請聯絡管理員。',
    'Market data took too long to load. Click Retry shortly; if this continues, contact an administrator.',
  ],
  market_unavailable: [
    '行情数据暂不可用。请稍后点击“重试”；若持续出现，请联系管理员。',
    '行情資料暫時無法使用。請稍後點擊「重試」；若持續出現，請聯絡管理員。',
    'Market data is temporarily unavailable. Click Retry shortly; if this continues, contact an administrator.',
  ],
  market_sdk_not_configured: [
    '行情服务尚未配置，请联系管理员。',
    '行情服務尚未設定，請聯絡管理員。',
    'The market data service is not configured. Contact an administrator.',
  ],
  market_sdk_method_unavailable: [
    '行情服务不提供所需的数据，请联系管理员。',
    '行情服務未提供所需的資料，請聯絡管理員。',
    'The market data service does not offer the requested data. Contact an administrator.',
  ],
  market_instrument_not_found: [
    '找不到所选标的，请检查代码或重新选择。',
    '找不到所選標的，請檢查代碼或重新選擇。',
    'The selected instrument was not found. Check the symbol or choose another one.',
  ],
  invalid_market_query: [
    '行情查询条件无效，请检查后重试。',
    '行情查詢條件無效，請檢查後重試。',
    'The market data query is invalid. Check it and try again.',
  ],
  conversion_market: [
    '所选市场不支持此项转换，请选择其他市场。',
    '所選市場不支援此項轉換，請選擇其他市場。',
    'This conversion is not available for the selected market. Choose another market.',
  ],
  factor_market_mismatch: [
    '因子与策略所属市场不一致，请重新选择因子。',
    '因子與策略所屬市場不一致，請重新選擇因子。',
    'The factor and the strategy belong to different markets. Choose another factor.',
  ],
  market_snapshot_mismatch: [
    '行情数据版本已变化，请刷新后重新运行。',
    '行情資料版本已變更，請重新整理後重新執行。',
    'The market data version has changed. Refresh and run again.',
  ],
  analysis_not_found: [
    '因子分析不存在或已被删除。',
    '因子分析不存在或已被刪除。',
    'The factor analysis does not exist or has been deleted.',
  ],
  strategy_backtest_not_found: [
    '策略回测不存在或已被删除。',
    '策略回測不存在或已被刪除。',
    'The backtest does not exist or has been deleted.',
  ],
  factor_not_found: [
    '因子不存在或已被删除。',
    '因子不存在或已被刪除。',
    'The factor does not exist or has been deleted.',
  ],
  strategy_not_found: [
    '策略不存在或已被删除。',
    '策略不存在或已被刪除。',
    'The strategy does not exist or has been deleted.',
  ],
  version_conflict: [
    '内容已更新，请刷新后重试。',
    '內容已更新，請重新整理後重試。',
    'The content has changed. Refresh and try again.',
  ],
  invalid_timezone: [
    '时区无效，请重新选择。',
    '時區無效，請重新選擇。',
    'The time zone is invalid. Choose another one.',
  ],
  invalid_cron: [
    '定时表达式无效，请检查后重试。',
    '排程運算式無效，請檢查後重試。',
    'The schedule expression is invalid. Check it and try again.',
  ],
} satisfies Record<string, TextTriple>

/** The general catalog. Reverse lookups by text, in any language, return the first matching entry. */
export const API_MESSAGES = {
  ...CLIENT_AND_BILLING_MESSAGES,
  ...WORKSPACE_MESSAGES,
  ...STATUS_AND_MARKET_MESSAGES,
}

/**
 * The argument type of apiMessage, which indexes API_MESSAGES without a check at run time. A code
 * received from outside is therefore not a key yet and has to go through a key table first, as
 * workspaceErrorMessage does: 'request_timeout' comes out as the text of 'timeout', and a code in
 * neither table gives undefined instead of a failed index. The union follows the merged object,
 * workspace texts included, so a new entry needs no second declaration here.
 */
export type ApiMessageKey = keyof typeof API_MESSAGES
