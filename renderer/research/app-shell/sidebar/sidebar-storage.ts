export function readSetting(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null // Fall back to the default.
  }
}

export function writeSetting(key: string, value: string): void {
  try {
    localStorage.setItem(key, value)
  } catch {
    // The setting still applies until the page reloads.
  }
}

/** Pixels of one rem inside the research app. */
export function rootFontSize(element: Element | null): number {
  const root = element?.closest('.yune-next-root') ?? document.documentElement
  return parseFloat(getComputedStyle(root).fontSize) || 16
}
