import type { ClosePreference } from '@/common/bridge'

// What closing the main window means. A failure to read or write it only means that the client asks.

export async function readClosePreference(): Promise<ClosePreference | null> {
  return (await globalThis.desktopApi?.getClosePref().catch(() => null)) ?? null
}

export async function saveClosePreference(choice: ClosePreference): Promise<void> {
  await globalThis.desktopApi?.setClosePref(choice).catch(() => undefined)
}

export async function clearClosePreference(): Promise<void> {
  await globalThis.desktopApi?.clearClosePref().catch(() => undefined)
}
