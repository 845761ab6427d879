/**
 * Copies a text, checking `isWanted` before each method. Returns whether it was copied, and throws when both
 * methods fail.
 */
export async function copyTextToClipboard(text: string, isWanted: () => boolean): Promise<boolean> {
  if (!isWanted()) return false
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    // The Clipboard API is denied or missing: fall back to the copy command.
  }
  if (!isWanted()) return false
  copyBySelection(text)
  return true
}

function copyBySelection(text: string): void {
  const focused = document.activeElement
  const area = document.createElement('textarea')
  area.value = text
  area.readOnly = true
  area.tabIndex = -1
  Object.assign(area.style, { position: 'fixed', left: '-9999px', opacity: '0' })
  document.body.append(area)
  try {
    area.focus({ preventScroll: true })
    area.select()
    if (!document.execCommand('copy')) throw new Error('复制失败')
  } finally {
    area.remove()
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
  }
}
