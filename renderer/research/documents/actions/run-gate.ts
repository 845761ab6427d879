/*
 * Answers two questions from the same facts: whether a run may start, and what to tell the user
 * when a factor cannot run. The first is a plain conjunction. The second goes through the
 * obstacles in a fixed order and returns the text of the first that applies, so the order of its
 * branches decides what the user reads. Loading and unsaved edits have a text here but do not make
 * isRunPossible false.
 */
import type { Translate } from '@/renderer/research/foundation/i18n'
import type { ParameterIssue } from '@/renderer/research/results/parameters/parameter-issues'
import { asRecordList } from '@/renderer/research/results/records/readers'
import { hasText } from '../shared/asset-kinds'
import type { WorkingCopy } from '../store/working-copy'

/**
 * A snapshot of plain values, which the caller gathers anew for each question.
 */
export interface RunGateFacts {
  store: Pick<WorkingCopy, 'asset' | 'code' | 'loading' | 'saving' | 'dirty' | 'failure' | 'conflict'>
  isLive: boolean
  isReadOnly: boolean
  issues: readonly ParameterIssue[]
  areParametersConfirmed: boolean
  isBindingIncomplete: boolean
  isRunActive: boolean
  isBusy: boolean
}

/** Unsaved edits are no obstacle: a start saves them first. */
export function isRunPossible({ store, ...facts }: RunGateFacts): boolean {
  // An empty issue list is not enough, since the parameters must also have been confirmed.
  const areSettingsValid = facts.issues.length === 0 && facts.areParametersConfirmed && !facts.isBindingIncomplete
  const isIdle = !facts.isRunActive && !facts.isBusy && !store.saving && !store.conflict
  // An asset that is absent or has no validation yet compares as undefined and so blocks the run.
  return !facts.isReadOnly && areSettingsValid && isIdle && store.asset?.validation?.status === 'valid'
}

/** For whoever has asked for a run and left the document before the service could be asked for it. */
export const leftReason = (t: Translate): string =>
  t(
    '离开时代码仍在保存或校验，未开始运行。',
    '離開時程式碼仍在儲存或驗證，未開始執行。',
    'It was left while its code was being saved or validated, so nothing was run.',
  )

/** Outlasts the failure of the save itself, which the next automatic save ends. */
export const unsavedReason = (t: Translate): string =>
  t('因保存失败，未开始运行。', '因儲存失敗，未開始執行。', 'The changes could not be saved, so nothing was run.')

/** Why a factor cannot be analysed or tuned right now. */
export function runGateReason({ store, ...facts }: RunGateFacts, t: Translate): string {
  // Blank or missing messages are dropped, so the result is an empty string when none has text.
  const listed = (messages: unknown[]) => messages.filter(hasText).join(t('；', '；', '; '))

  if (!store.asset && facts.isLive)
    return t('正在读取因子配置。', '正在讀取因子設定。', 'Loading factor configuration.')
  // Without an asset, a document that is not live gets the read-only text. Past this branch
  // store.asset is known to exist.
  if (!store.asset || facts.isReadOnly) {
    return t(
      '只读快照不能发起新的因子分析或调优。',
      '唯讀快照無法開始新的因子分析或調優。',
      'A read-only snapshot cannot start factor analysis or tuning.',
    )
  }
  // This precedes the test for empty code, because code that is still being read would otherwise
  // be reported as missing.
  if (store.loading) {
    return t(
      '正在读取因子代码并确认校验状态。',
      '正在讀取因子程式碼並確認驗證狀態。',
      'Loading factor code and checking validation status.',
    )
  }
  if (!hasText(store.code)) {
    return t(
      '因子代码为空，请先补充源码并保存校验。',
      '因子程式碼為空，請先補上原始碼並儲存驗證。',
      'Factor code is empty. Add source code, then save and validate it.',
    )
  }
  // This precedes the branch for saving and dirty, which would tell the user to wait although the
  // save has failed.
  if (store.failure?.action === 'save') {
    // One closing full stop is cut, since the sentence around it adds its own: "timeout." becomes
    // "Save failed: timeout. Retry saving before running."
    const cause = store.failure.text.replace(/[。.]$/, '')
    return t(
      `保存失败：${cause}。请重试保存后再运行。`,
      `儲存失敗：${cause}。請重試儲存後再執行。`,
      `Save failed: ${cause}. Retry saving before running.`,
    )
  }
  if (store.saving || store.dirty) {
    return t(
      '因子代码或参数正在保存、校验，请等待完成后再运行。',
      '因子程式碼或參數正在儲存或驗證，請稍候再執行。',
      'Factor code or parameters are being saved or validated. Wait before running.',
    )
  }
  if (store.conflict) {
    return t(
      '因子配置存在并发修改，请先处理冲突。',
      '因子設定有其他修改，請先處理衝突。',
      'The factor configuration has conflicting changes. Resolve them first.',
    )
  }
  // The validation belongs to the stored asset, so it is consulted only once unsaved edits have
  // been ruled out above.
  const { validation } = store.asset
  if (validation?.status !== 'valid') {
    const messages = listed(asRecordList(validation?.diagnostics).map(({ message }) => message))
    return messages
      ? t(
          `因子代码未通过校验：${messages}`,
          `因子程式碼未通過驗證：${messages}`,
          `Factor code validation failed: ${messages}`,
        )
      : t(
          '因子代码尚未完成校验，请保存并验证后再运行。',
          '因子程式碼尚未完成驗證，請儲存並驗證後再執行。',
          'Save and validate factor code before running.',
        )
  }
  if (facts.issues.length > 0) {
    const messages = listed(facts.issues.map(({ message }) => message))
    return t(
      `因子参数无效：${messages}。请修正后再运行。`,
      `因子參數無效：${messages}。請修正後再執行。`,
      `Invalid factor parameters: ${messages}. Fix them before running.`,
    )
  }
  if (!facts.areParametersConfirmed) {
    return t(
      '参数校验状态尚未确认，请等待服务端完成校验。',
      '參數驗證狀態尚未確認，請等待伺服器完成驗證。',
      'Parameter validation is still pending. Wait for the server to finish.',
    )
  }
  if (facts.isRunActive) {
    return t(
      '当前有分析任务正在运行，请等待完成后再发起新的任务。',
      '目前有分析工作正在執行，請等待完成後再開始新的工作。',
      'An analysis is already running. Wait for it to finish before starting another.',
    )
  }
  // The last text also serves an incomplete binding, which has no branch of its own.
  return facts.isBusy
    ? t(
        '因子校验或配置操作正在进行，请稍后再试。',
        '因子驗證或設定操作正在進行，請稍後再試。',
        'Factor validation or configuration is in progress. Try again shortly.',
      )
    : t(
        '当前因子暂时无法发起任务，请稍后重试。',
        '目前因子暫時無法開始工作，請稍後重試。',
        'Unable to start a task for this factor right now. Try again shortly.',
      )
}
