/** JavaScript that both adapters evaluate in a window's page. */

export const CONTENT_RENDERED = `new Promise((resolve) => {
  const observer = new MutationObserver(check)
  function check() {
    if (!document.body?.textContent.trim()) return
    observer.disconnect()
    resolve()
  }
  observer.observe(document, { childList: true, characterData: true, subtree: true })
  check()
})`

export function removeStorageKeys(keys: readonly string[]): string {
  return `${JSON.stringify(keys)}.forEach((key) => localStorage.removeItem(key))`
}
