/*
 * Maps workspace error codes to what the user is told, in simplified Chinese, traditional Chinese
 * and English. It is plain data without lookup logic: whoever reads it picks the entry by code and
 * then the language by position, so the order inside a triple is part of the contract. The codes
 * separate cases that call for different actions, such as refreshing, choosing another path,
 * splitting the work into batches or contacting an administrator. The workspace image codes, such
 * as workspace_image_too_large, are not in this table; the session texts take those from the run
 * messages.
 */
import type { TextTriple } from './locale'

/**
 * `satisfies` rejects an entry that is not a valid triple, yet keeps the exact codes as keys, so a
 * misspelled code in typed access fails to compile. Choose between similar codes by the advice
 * they give: workspace_etag_mismatch says to refresh and retry, while workspace_disk_conflict says
 * to review the changed file before saving. Likewise workspace_copy_incomplete and
 * workspace_operation_pending do not tell the user to repeat the operation, but to refresh and
 * check its result. Limits are described without figures, so changing a limit needs no new text.
 * Most zh-CN texts have no closing full stop, which matters when another sentence is appended.
 */
export const WORKSPACE_MESSAGES = {
  workspace_unavailable: [
    '当前账号没有可用的工作区，请联系管理员。',
    '目前帳戶沒有可用的工作區，請聯絡管理員。',
    'Your account has no available workspace. Contact an administrator.',
  ],
  workspace_write_permission: [
    '没有权限保存到此位置，请选择其他位置。',
    '沒有權限儲存至此位置，請選擇其他位置。',
    'You do not have permission to save here. Choose another location.',
  ],
  workspace_forbidden: [
    '没有权限访问或修改此路径',
    '沒有權限存取或修改此路徑。',
    'You do not have permission to access or change this path.',
  ],
  workspace_network_error: [
    '工作区连接失败，请检查网络后重试',
    '工作區連線失敗，請檢查網路後重試。',
    'The workspace could not be reached. Check your connection and try again.',
  ],
  workspace_service_unavailable: [
    '工作区暂不可用，请稍后重试',
    '工作區暫時無法使用，請稍後重試。',
    'The workspace is temporarily unavailable. Please try again later.',
  ],
  workspace_not_found: [
    '文件或目录不存在，可能已被删除或移动',
    '檔案或目錄不存在，可能已被刪除或移動。',
    'The file or folder does not exist. It may have been deleted or moved.',
  ],
  workspace_source_not_found: [
    '源文件或目录不存在，可能已被删除或移动',
    '來源檔案或目錄不存在，可能已被刪除或移動。',
    'The source file or folder does not exist. It may have been deleted or moved.',
  ],
  workspace_not_directory: [
    '所选路径不是目录，请重新选择',
    '所選路徑不是目錄，請重新選擇。',
    'The selected path is not a folder. Choose another one.',
  ],
  workspace_not_file: [
    '所选路径不是文件，请重新选择',
    '所選路徑不是檔案，請重新選擇。',
    'The selected path is not a file. Choose another one.',
  ],
  workspace_path_exists: [
    '目标位置已有同名文件或目录',
    '目標位置已有同名檔案或目錄。',
    'A file or folder with this name already exists there.',
  ],
  workspace_copy_target_conflict: [
    '无法复制到所选位置，请选择其他目录',
    '無法複製至所選位置，請選擇其他目錄。',
    'The items cannot be copied to the selected location. Choose another folder.',
  ],
  workspace_factor_path_conflict: [
    '此路径已属于另一个因子，请选择其他路径',
    '此路徑已屬於另一個因子，請選擇其他路徑。',
    'This path already belongs to another factor. Choose another path.',
  ],
  workspace_conflict: [
    '文件或目录已发生变化，请刷新后重试',
    '檔案或目錄已變更，請重新整理後重試。',
    'The file or folder has changed. Refresh and try again.',
  ],
  workspace_source_changed: [
    '源文件或目录已发生变化，请刷新后重试',
    '來源檔案或目錄已變更，請重新整理後重試。',
    'The source file or folder has changed. Refresh and try again.',
  ],
  workspace_copy_incomplete: [
    '部分内容尚未复制完成，请刷新后核对',
    '部分內容尚未複製完成，請重新整理後核對。',
    'Some items have not been copied. Refresh and check the result.',
  ],
  workspace_operation_pending: [
    '操作正在处理，结果尚未确认，请稍后刷新查看',
    '操作正在處理，結果尚未確認，請稍後重新整理查看。',
    'The operation is still in progress and its result is unconfirmed. Refresh later to check it.',
  ],
  workspace_operation_superseded: [
    '此操作已被后续操作取代，请刷新后查看',
    '此操作已被後續操作取代，請重新整理後查看。',
    'This operation was replaced by a later one. Refresh to see the result.',
  ],
  workspace_reference_unavailable: [
    '引用的文件或目录已不可用，请重新选择',
    '引用的檔案或目錄已無法使用，請重新選擇。',
    'A referenced file or folder is no longer available. Select it again.',
  ],
  workspace_busy: [
    '工作区正在处理其他操作，请稍后重试',
    '工作區正在處理其他操作，請稍後重試。',
    'The workspace is busy with another operation. Please try again later.',
  ],
  workspace_read_only: [
    '此文件或目录为只读，无法修改',
    '此檔案或目錄為唯讀，無法修改。',
    'This file or folder is read-only and cannot be changed.',
  ],
  workspace_skill_read_only: [
    '官方技能为只读，无法修改',
    '官方技能為唯讀，無法修改。',
    'Official skills are read-only and cannot be changed.',
  ],
  workspace_skill_library_unavailable: [
    '技能库暂不可用，请稍后重试',
    '技能庫暫時無法使用，請稍後重試。',
    'The skill library is temporarily unavailable. Please try again later.',
  ],
  workspace_skill_library_updating: [
    '技能库正在更新，请稍后重试',
    '技能庫正在更新，請稍後重試。',
    'The skill library is updating. Please try again later.',
  ],
  workspace_invalid_path: [
    '路径格式不正确，请检查后重试',
    '路徑格式不正確，請檢查後重試。',
    'The path is invalid. Check it and try again.',
  ],
  workspace_symlink: ['不支持访问符号链接', '不支援存取符號連結。', 'Symbolic links are not supported.'],
  workspace_etag_mismatch: [
    '文件已在其他位置更新，请刷新后重试',
    '檔案已在其他位置更新，請重新整理後重試。',
    'The file was updated elsewhere. Refresh and try again.',
  ],
  workspace_request_id_conflict: [
    '本次操作的内容已变化，请刷新后核对结果',
    '本次操作的內容已變更，請重新整理後核對結果。',
    'The submitted operation has changed. Refresh and check the result.',
  ],
  workspace_invalid_confirmation: [
    '删除确认已失效，请重新确认',
    '刪除確認已失效，請重新確認。',
    'The delete confirmation has expired. Confirm again.',
  ],
  workspace_reserved_path: [
    '此路径由系统保留，请选择其他路径',
    '此路徑由系統保留，請選擇其他路徑。',
    'This path is reserved by the system. Choose another path.',
  ],
  workspace_unsupported_entry: ['不支持处理此类文件', '不支援處理此類檔案。', 'This type of file is not supported.'],
  workspace_unsupported_text: [
    '文件不是受支持的文本格式，无法打开',
    '檔案不是受支援的文字格式，無法開啟。',
    'The file is not in a supported text format and cannot be opened.',
  ],
  workspace_etag_required: [
    '缺少文件版本信息，请刷新后重试',
    '缺少檔案版本資訊，請重新整理後重試。',
    'The file version is missing. Refresh and try again.',
  ],
  workspace_etag_not_supported: [
    '此操作不支持版本校验，请刷新后重试',
    '此操作不支援版本驗證，請重新整理後重試。',
    'This operation does not support version checks. Refresh and try again.',
  ],
  workspace_invalid_etag: [
    '文件版本信息无效，请刷新后重试',
    '檔案版本資訊無效，請重新整理後重試。',
    'The file version is invalid. Refresh and try again.',
  ],
  workspace_invalid_request_id: [
    '操作标识无效，请重新操作',
    '操作識別碼無效，請重新操作。',
    'The operation ID is invalid. Start the operation again.',
  ],
  workspace_invalid_action: [
    '工作区不支持此操作',
    '工作區不支援此操作。',
    'The workspace does not support this operation.',
  ],
  workspace_invalid_content: [
    '文件内容无效，请检查后重试',
    '檔案內容無效，請檢查後重試。',
    'The file content is invalid. Check it and try again.',
  ],
  workspace_invalid_references: [
    '文件引用无效，请重新选择',
    '檔案引用無效，請重新選擇。',
    'The file references are invalid. Select them again.',
  ],
  workspace_invalid_factor_path: [
    '因子文件路径无效，请重新选择',
    '因子檔案路徑無效，請重新選擇。',
    'The factor file path is invalid. Choose another one.',
  ],
  workspace_factor_type_conflict: [
    '因子类型与文件类型不一致，请检查后重试',
    '因子類型與檔案類型不一致，請檢查後重試。',
    'The factor type does not match the file type. Check it and try again.',
  ],
  workspace_factor_location_conflict: [
    '此因子已保存在其他位置，请刷新后查看',
    '此因子已儲存在其他位置，請重新整理後查看。',
    'This factor is already saved in another location. Refresh to view it.',
  ],
  workspace_file_too_large: [
    '文件超过预览或读取上限',
    '檔案超過預覽或讀取上限。',
    'The file exceeds the preview or read limit.',
  ],
  workspace_directory_too_large: [
    '目录内容超过处理上限，请分批操作',
    '目錄內容超過處理上限，請分批操作。',
    'The folder exceeds the processing limit. Work on fewer items at a time.',
  ],
  workspace_table_too_large: ['表格内容超过预览上限', '表格內容超過預覽上限。', 'The table exceeds the preview limit.'],
  workspace_table_too_wide: [
    '表格列数超过预览上限',
    '表格欄數超過預覽上限。',
    'The table has too many columns to preview.',
  ],
  workspace_manifest_too_large: [
    '涉及的文件过多，请分批操作',
    '涉及的檔案過多，請分批操作。',
    'The operation covers too many files. Work on fewer items at a time.',
  ],
  workspace_operation_log_too_large: [
    '操作记录超过上限，请分批操作',
    '操作記錄超過上限，請分批操作。',
    'The operation record exceeds its limit. Work on fewer items at a time.',
  ],
  workspace_home_unavailable: [
    '工作区主目录暂不可用，请稍后重试',
    '工作區主目錄暫時無法使用，請稍後重試。',
    'The workspace home folder is temporarily unavailable. Please try again later.',
  ],
  workspace_invalid_query: [
    '查询条件无效，请检查后重试',
    '查詢條件無效，請檢查後重試。',
    'The query is invalid. Check it and try again.',
  ],
  workspace_invalid_limit: [
    '读取数量超出允许范围，请刷新后重试',
    '讀取數量超出允許範圍，請重新整理後重試。',
    'The requested number of items is out of range. Refresh and try again.',
  ],
  workspace_preview_too_large: [
    '文件内容超过预览上限',
    '檔案內容超過預覽上限。',
    'The file content exceeds the preview limit.',
  ],
  workspace_preview_timeout: [
    '文件解析超时，请尝试较小的文件',
    '檔案解析逾時，請嘗試較小的檔案。',
    'The file took too long to process. Try a smaller file.',
  ],
  workspace_preview_unavailable: [
    '文档预览组件暂不可用',
    '文件預覽元件暫時無法使用。',
    'The document preview is temporarily unavailable.',
  ],
  workspace_invalid_document: [
    '文件已损坏或格式不受支持',
    '檔案已損毀或格式不受支援。',
    'The file is damaged or in an unsupported format.',
  ],
  workspace_document_encrypted: [
    '加密文件暂不支持预览',
    '目前不支援預覽加密檔案。',
    'Encrypted files cannot be previewed.',
  ],
  workspace_invalid_sheet: [
    '所选工作表不存在或不可见',
    '所選工作表不存在或不可見。',
    'The selected sheet does not exist or is hidden.',
  ],
  workspace_invalid_sheet_query: [
    '工作表列或筛选条件无效，请重新选择。',
    '工作表欄或篩選條件無效，請重新選擇。',
    'The sheet columns or filters are invalid. Select them again.',
  ],
  workspace_filesystem_error: [
    '工作区文件读写失败，请稍后重试',
    '工作區檔案讀寫失敗，請稍後重試。',
    'The workspace files could not be read or written. Please try again later.',
  ],
  workspace_state_unavailable: [
    '工作区状态暂时无法读取，请稍后重试',
    '目前無法讀取工作區狀態，請稍後重試。',
    'The workspace state could not be read. Please try again later.',
  ],
  workspace_state_corrupt: [
    '工作区状态已损坏，请联系管理员',
    '工作區狀態已損毀，請聯絡管理員。',
    'The workspace state is corrupted. Contact an administrator.',
  ],
  workspace_path_removed: [
    '文件或目录已被删除，请刷新后查看',
    '檔案或目錄已被刪除，請重新整理後查看。',
    'The file or folder has been deleted. Refresh to update the view.',
  ],
  workspace_disk_conflict: [
    '文件内容已在工作区中更新，请核对后再保存',
    '檔案內容已在工作區中更新，請核對後再儲存。',
    'The file was changed in the workspace. Review it before saving.',
  ],
  workspace_request_failed: [
    '工作区请求失败，请重试',
    '工作區要求失敗，請重試。',
    'The workspace request failed. Please try again.',
  ],
} satisfies Record<string, TextTriple>
