import { downloadInBrowser } from '@/renderer/utils/browser-download'
import { markForUser } from './errors/user-text'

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
    const reason = cause instanceof Error ? cause.message : String(cause)
    throw markForUser(new Error(`文件保存失败：${reason}`, { cause }))
  }
}
