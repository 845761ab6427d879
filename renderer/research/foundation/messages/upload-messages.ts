/*
 * Turns upload error codes into a sentence in the user's language. A code is looked up in the
 * error table, the triple found there is resolved for the locale, and an unknown code ends in a
 * fallback text. General upload texts sit in a table of their own, because several codes borrow
 * from it and the default fallback comes from it.
 */
import { ownEntry } from '@/renderer/utils/values'
import { API_MESSAGES } from './api-messages'
import { textForLocale, type TextTriple } from './locale'

/**
 * Must stay above the error table, which reads these entries while the module loads; the other
 * order would throw a ReferenceError.
 */
const UPLOAD_TEXTS = {
  uploadFailed: [
    '工作区上传失败，请稍后重试。',
    '工作區上傳失敗，請稍後再試。',
    'Workspace upload failed. Please try again later.',
  ],
  connectionFailed: [
    '连接工作区失败，请检查网络后重试。',
    '連線工作區失敗，請檢查網路後再試。',
    'Could not connect to the workspace. Check your network and try again.',
  ],
  loginExpired: [
    '登录已失效，请重新登录。',
    '登入已失效，請重新登入。',
    'Your session has expired. Please sign in again.',
  ],
  invalidLimits: [
    '工作区上传配置无效，请稍后重试。',
    '工作區上傳設定無效，請稍後再試。',
    'Workspace upload settings are invalid. Please try again later.',
  ],
  responseUncertain: [
    '服务端正在确认文件保存状态。',
    '伺服器正在確認檔案儲存狀態。',
    'The server is confirming the file save status.',
  ],
  connectionInterrupted: [
    '上传连接中断，正在核对文件状态。',
    '上傳連線中斷，正在確認檔案狀態。',
    'The upload connection was interrupted. Checking file status.',
  ],
  connectionTimeout: [
    '上传连接超时，正在核对文件状态。',
    '上傳連線逾時，正在確認檔案狀態。',
    'The upload timed out. Checking file status.',
  ],
} satisfies Record<string, TextTriple>

/**
 * Keys are the codes as they arrive, so their spelling and case matter: 'unauthorized' is lower
 * case and shares its triple with UPLOAD_AUTH_REQUIRED.
 */
const UPLOAD_ERROR_TEXTS = {
  PROJECT_MAINTENANCE: [
    API_MESSAGES.maintenance[0],
    '服務維護中，請稍後再試。',
    'The service is under maintenance. Please try again later.',
  ],
  UPLOAD_NAS_UNAVAILABLE: [
    '工作区存储暂时不可用，请稍后重试。',
    '工作區儲存暫時無法使用，請稍後再試。',
    'Workspace storage is temporarily unavailable. Please try again later.',
  ],
  UPLOAD_NAME_INVALID: [
    '文件名包含不支持的字符，请修改文件名后重试。',
    '檔名包含不支援的字元，請修改檔名後再試。',
    'The file name contains unsupported characters. Rename the file and try again.',
  ],
  UPLOAD_LIMIT_EXCEEDED: [
    '所选文件超出上传限制，请减少文件数量或大小后重试。',
    '所選檔案超出上傳限制，請減少檔案數量或大小後再試。',
    'The selected files exceed upload limits. Reduce the number or size of files and try again.',
  ],
  UPLOAD_REQUEST_CONFLICT: [
    '上传信息已变化，请核对上传记录后重新选择文件。',
    '上傳資訊已變更，請核對上傳記錄後重新選擇檔案。',
    'Upload details have changed. Check the upload record and select the file again.',
  ],
  UPLOAD_NOT_FOUND: [
    '上传记录不存在或已失效，请重新选择文件。',
    '上傳記錄不存在或已失效，請重新選擇檔案。',
    'The upload record is missing or expired. Select the file again.',
  ],
  UPLOAD_BUSY: [
    '文件正在上传或保存，请等待完成后查看结果。',
    '檔案正在上傳或儲存，請等待完成後查看結果。',
    'The file is uploading or saving. Wait for it to finish, then check the result.',
  ],
  UPLOAD_CONTENT_LENGTH_MISMATCH: [
    '上传的文件内容不完整，请重新选择文件后重试。',
    '上傳的檔案內容不完整，請重新選擇檔案後再試。',
    'The uploaded file is incomplete. Select it again and retry.',
  ],
  UPLOAD_CONTENT_TOO_LARGE: [
    '文件超出上传大小限制，请选择较小的文件。',
    '檔案超出上傳大小限制，請選擇較小的檔案。',
    'The file exceeds the upload size limit. Select a smaller file.',
  ],
  UPLOAD_WRITE_FAILED: [
    '文件未能保存到工作区，请稍后重试。',
    '檔案未能儲存至工作區，請稍後再試。',
    'The file could not be saved to the workspace. Please try again later.',
  ],
  UPLOAD_PUBLISH_UNCERTAIN: [
    '文件保存结果尚待确认，请先查询上传状态，避免重复上传。',
    '檔案儲存結果尚待確認，請先查詢上傳狀態，避免重複上傳。',
    'The file save result is pending confirmation. Check its upload status before trying again.',
  ],
  UPLOAD_FILE_CHANGED: [
    '文件在选择后有改动，或正被其他程序占用。请移除后重新选择。',
    '檔案在選擇後有變動，或正被其他程式佔用。請移除後重新選擇。',
    'The file has changed since you selected it, or another program is using it. Remove it and select it again.',
  ],
  UPLOAD_FILE_MISSING: [
    '文件已被删除、移动或改名。请移除后重新选择。',
    '檔案已被刪除、移動或改名。請移除後重新選擇。',
    'The file was deleted, moved or renamed. Remove it and select it again.',
  ],
  UPLOAD_CANCELLED: ['上传已取消。', '上傳已取消。', 'The upload was cancelled.'],
  UPLOAD_CONNECTION_FAILED: UPLOAD_TEXTS.connectionFailed,
  UPLOAD_AUTH_REQUIRED: UPLOAD_TEXTS.loginExpired,
  unauthorized: UPLOAD_TEXTS.loginExpired,
  UPLOAD_CONFIG_INVALID: UPLOAD_TEXTS.invalidLimits,
  UPLOAD_RESPONSE_UNCERTAIN: UPLOAD_TEXTS.responseUncertain,
  UPLOAD_CONNECTION_INTERRUPTED: UPLOAD_TEXTS.connectionInterrupted,
  UPLOAD_CONNECTION_TIMEOUT: UPLOAD_TEXTS.connectionTimeout,
} satisfies Record<string, TextTriple>

/**
 * Limits `uploadText` to existing keys, so its table lookup cannot miss.
 */
type UploadTextKey = keyof typeof UPLOAD_TEXTS

/**
 * Picks the language first and fills placeholders afterwards, so a translation may place them in
 * its own order.
 */
function uploadText(key: UploadTextKey, locale = 'zh-CN', values: Record<string, string | number> = {}): string {
  // Names consist of letters and underscores in either case. With { count: 0 }, "%{count}" becomes
  // "0", because `??` keeps zero; a name without a value stays visible as written.
  return textForLocale(UPLOAD_TEXTS[key], locale).replace(/%\{([a-z_]+)\}/gi, (placeholder, name: string) =>
    String(ownEntry(values, name) ?? placeholder),
  )
}

/**
 * The default fallback is built on each call that omits it and is zh-CN text, whatever `locale`
 * says.
 */
export function uploadErrorText(code: unknown, fallback = uploadText('uploadFailed'), locale = 'zh-CN'): string {
  // `code` is unknown, so callers need not narrow it before asking.
  const texts = ownEntry<TextTriple>(UPLOAD_ERROR_TEXTS, code)
  // A triple is truthy, so only a missing entry leads to the fallback, which is returned
  // untouched, without localization or placeholder filling.
  return texts ? textForLocale(texts, locale) : fallback
}
