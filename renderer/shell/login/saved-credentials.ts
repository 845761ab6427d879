import type { SavedCredentials } from '@/common/bridge'

// Remembered credentials are optional, so none of these calls rejects.

export async function loadSavedCredentials(): Promise<SavedCredentials | null> {
  try {
    const { countryCode, phoneNumber, password } = (await globalThis.desktopApi?.getSavedCredentials()) ?? {}
    const isText = (field: unknown) => typeof field === 'string' && field !== ''
    return [countryCode, phoneNumber, password].every(isText)
      ? ({ countryCode, phoneNumber, password } as SavedCredentials)
      : null
  } catch {
    return null
  }
}

export async function storeSavedCredentials({ countryCode, phoneNumber, password }: SavedCredentials): Promise<void> {
  await globalThis.desktopApi?.setSavedCredentials({ countryCode, phoneNumber, password }).catch(() => undefined)
}

export async function forgetSavedCredentials(): Promise<void> {
  await globalThis.desktopApi?.clearSavedCredentials().catch(() => undefined)
}
