/** JavaScript that the adapters evaluate in a window's page. */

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

export function readContent(url: string): string {
  return `fetch(${JSON.stringify(url)}).then((file) => file.arrayBuffer())`
}

/** Sets what the Page Visibility API reports, for a page whose engine always reports "visible". */
export function reportHidden(hidden: boolean): string {
  return `if (document.hidden !== ${hidden}) {
    Object.defineProperties(document, {
      hidden: { value: ${hidden}, configurable: true },
      visibilityState: { value: '${hidden ? 'hidden' : 'visible'}', configurable: true },
    })
    document.dispatchEvent(new Event('visibilitychange', { bubbles: true }))
  }`
}
