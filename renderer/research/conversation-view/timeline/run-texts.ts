/*
 * Turns a run's warnings, status and elapsed milliseconds into localized timeline texts. Callers
 * pass in the translator or the whole i18n object, and a null elapsed time selects wording without
 * a duration. Both labels format their time through durationText.
 */
import type { ConversationRun, RunWarning } from '@/renderer/research/foundation/records/conversation-run'
import { formatDuration, localizeDurationUnits } from '@/renderer/research/foundation/formats'
import type { Translate, useI18n } from '@/renderer/research/foundation/i18n'

type I18n = ReturnType<typeof useI18n>

/**
 * Each entry is a full argument list for the translator, so it can be spread into t. The Record
 * type makes a new warning code a compile error until it has texts here.
 */
const WARNINGS: Record<RunWarning['code'], Parameters<Translate>> = {
  workspace_unarchived_files: [
    '本轮在工作区根目录产生了未归档文件，请移至任务目录',
    '本輪在工作區根目錄產生了未歸檔檔案，請移至任務目錄',
    'This run left files in the workspace root. Move them to a task folder',
  ],
  workspace_archive_failed: [
    '任务归档状态更新失败，已产生的文件仍会保留，请至文件目录核对',
    '任務歸檔狀態更新失敗，已產生的檔案仍會保留，請至檔案目錄核對',
    'The task archive could not be updated. Files were kept; check them in the file tree',
  ],
}

export const warningTexts = ({ warnings }: ConversationRun, t: Translate): string[] =>
  warnings.map(({ code }) => t(...WARNINGS[code]))

const durationText = (milliseconds: number, { locale }: I18n) =>
  localizeDurationUnits(formatDuration(milliseconds), locale.value)

/** Label of an active run. */
export function progressLabel(elapsed: number | null, i18n: I18n): string {
  if (elapsed === null) return i18n.t('执行中', '執行中', 'Running')
  return i18n.t('已处理 ', '已處理 ', 'Working for ') + durationText(elapsed, i18n)
}

/** Label of the collapsed steps. */
export function processLabel(
  { inherited_partial, status }: ConversationRun,
  elapsed: number | null,
  i18n: I18n,
): string {
  // These checks come before the duration, so an inherited or suspended run keeps its own label
  // even when the elapsed time is known.
  if (inherited_partial) return i18n.t('继承的执行过程', '繼承的執行過程', 'Inherited process')
  if (status === 'suspended') return i18n.t('已挂起', '已暫停', 'Suspended')
  if (elapsed === null) return i18n.t('执行过程', '執行過程', 'Process')
  return i18n.t('用时 ', '用時 ', 'Took ') + durationText(elapsed, i18n)
}
