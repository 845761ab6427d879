import type { ClosePreference } from '@/common/bridge'

// The saved action for closing the main window. If it cannot be read or written, the user is just prompted.

export async function readClosePreference(): Promise<ClosePreference | null> {
  return (await globalThis.desktopApi?.getClosePref().catch(() => null)) ?? null
}

export async function saveClosePreference(choice: ClosePreference): Promise<void> {
  await globalThis.desktopApi?.setClosePref(choice).catch(() => undefined)
}

export async function clearClosePreference(): Promise<void> {
  await globalThis.desktopApi?.clearClosePref().catch(() => undefined)
}
