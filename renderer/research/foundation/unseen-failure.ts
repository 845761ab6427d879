import { toast } from '@/renderer/ui/overlays/toast'
import type { ToastAction } from '@/renderer/ui/overlays/toast-store'
import { isUncertain } from './errors/api-error'
import { labelled, t } from './i18n'

/** A command and its record, such as 暂停“晨报”. */
export function commandOn(command: string, name: string): string {
  return name ? t(`${command}“${name}”`, `${command}「${name}」`, `${command} “${name}”`) : command
}

/** Tells whoever has left the page of a command why it failed, or that its outcome is not known. */
export function tellUnseen(command: string, error: unknown, reason: string, way?: ToastAction): void {
  if (!isUncertain(error)) return toast.error(labelled(command, reason), way)
  const unknown = t(
    '未收到确认，请核对是否生效。',
    '未收到確認，請核對是否生效。',
    'No confirmation arrived. Please check whether it has taken effect.',
  )
  toast.warning(labelled(command, unknown), way)
}
