/*
 * Builds the confirmation dialog for discarding a draft. The composables run once in setup, while
 * the returned function opens a new question per call and translates its texts then.
 */
import { useI18n } from '@/renderer/research/foundation/i18n'
import { useDialogs } from '@/renderer/research/foundation/kit'

/** Asks before unsaved changes are lost for good. */
export function useDiscardQuestion(): () => Promise<boolean> {
  const { t } = useI18n()
  const dialogs = useDialogs()
  return () =>
    dialogs.confirm({
      title: t('放弃草稿？', '放棄草稿？', 'Discard the draft?'),
      description: t(
        '尚未保存的修改将被丢弃，且无法恢复。',
        '尚未儲存的變更將被捨棄，且無法復原。',
        'Your unsaved changes will be lost for good.',
      ),
      confirmLabel: t('放弃草稿', '放棄草稿', 'Discard draft'),
      danger: true,
    })
}
