/** The browser may still be reading the blob well after the click. */
const OBJECT_URL_LIFETIME_MS = 60_000

/** Saves into the Downloads folder through the desktop bridge, or as a browser download where there is none. */
export async function saveDownload(
  blob: Blob,
  fileName: string,
  { document: page = document, signal }: { document?: Document; signal?: AbortSignal } = {},
): Promise<void> {
  signal?.throwIfAborted()
  const bridge = page.defaultView?.desktopApi
  if (!bridge) return downloadInBrowser(blob, fileName, page)
  // After an update the pages may be newer than the running main process.
  if (typeof bridge.saveYuneDownload !== 'function') throw new Error('请重启客户端后再下载文件。')
  const bytes = new Uint8Array(await blob.arrayBuffer())
  signal?.throwIfAborted()
  try {
    await bridge.saveYuneDownload(fileName, bytes)
  } catch (cause) {
    throw new Error(`文件保存失败：${cause instanceof Error ? cause.message : String(cause)}`, { cause })
  }
}

function downloadInBrowser(blob: Blob, fileName: string, page: Document): void {
  const url = URL.createObjectURL(blob)
  const link = Object.assign(page.createElement('a'), { href: url, download: fileName, hidden: true })
  page.body.append(link)
  try {
    link.click()
  } finally {
    link.remove()
    setTimeout(() => URL.revokeObjectURL(url), OBJECT_URL_LIFETIME_MS)
  }
}
