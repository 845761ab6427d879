import { toast } from '@/renderer/ui/overlays/toast'
import type { ToastAction } from '@/renderer/ui/overlays/toast-store'
import { ApiError, isUncertain } from './errors/api-error'
import { codeMessage, errorCodeOf } from './errors/resolve'
import { knownSessionMessage } from './errors/session-errors'
import { labelled, t } from './i18n'

const NAME_LENGTH = 30

/** As much of a name as a notice has room for: a long one would cover the page's controls. */
export function shortName(name: string): string {
  const characters = [...name.replace(/\s+/g, ' ').trim()]
  return characters.length > NAME_LENGTH ? `${characters.slice(0, NAME_LENGTH).join('')}…` : characters.join('')
}

/** A command and its record, such as 暂停“晨报”. */
export function commandOn(command: string, record: string): string {
  const name = shortName(record)
  return name ? t(`${command}“${name}”`, `${command}「${name}」`, `${command} “${name}”`) : command
}

/** A command that broke the service may have been carried out, unless the service itself says why it failed. */
function isUnconfirmed(error: unknown): boolean {
  if (!(error instanceof ApiError) || !isUncertain(error)) return false
  const { status, payload } = error
  const ownReason = status >= 500 && (codeMessage(payload) ?? knownSessionMessage(payload))
  return !ownReason || /timeout/i.test(errorCodeOf(payload) ?? '')
}

/** Why a command failed, unless it may have been carried out all the same. */
export function reasonOrUnknown(error: unknown, reason: string): string {
  if (!isUnconfirmed(error)) return reason
  return t(
    '未收到确认，请核对是否生效。',
    '未收到確認，請核對是否生效。',
    'No confirmation arrived. Please check whether it has taken effect.',
  )
}

/** Tells whoever has left the page of a command why it failed, or that its outcome is not known. */
export function tellUnseen(command: string, error: unknown, reason: string, way?: ToastAction): void {
  const tell = isUnconfirmed(error) ? toast.warning : toast.error
  tell(labelled(command, reasonOrUnknown(error, reason)), way)
}
