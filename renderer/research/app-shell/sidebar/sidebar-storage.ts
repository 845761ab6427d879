export function readSetting(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null // The default holds.
  }
}

export function writeSetting(key: string, value: string): void {
  try {
    localStorage.setItem(key, value)
  } catch {
    // The setting holds until the page is left.
  }
}

/** Pixels of one rem inside the research app. */
export function rootFontSize(element: Element | null): number {
  const root = element?.closest('.yune-next-root') ?? document.documentElement
  return parseFloat(getComputedStyle(root).fontSize) || 16
}
