import { existsSync, writeFileSync } from 'node:fs'
import { mkdir, open, rm } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import type { SavedFile } from '@/common/bridge'
import { withoutDirectionMarks } from '@/common/direction-marks'
import type { DesktopShell, PageDownload } from '../desktop/shell'

const LONGEST_NAME = 180
const KEPT_ENDING = 40
const RESERVED_ON_WINDOWS = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i

/** Windows may load their icons from another computer, and sign in there, as soon as their folder is shown. */
const SHORTCUT = /\.(library-ms|lnk|scf|searchconnector-ms|url|website)$/i

/** A file name that every system accepts, and that shows what the file is. */
export function sanitizeDownloadName(value: unknown): string {
  if (typeof value !== 'string') return 'download'
  const name = withoutForbidden(value.replaceAll('\\', '/').split('/').at(-1) ?? '').replace(/[. ]+$/, '')
  if (!name) return 'download'
  const safe = shortened(name) + (SHORTCUT.test(name) ? '.download' : '')
  return RESERVED_ON_WINDOWS.test(safe) ? `_${safe}` : safe
}

/** The ending stays: a program must not lose the one that makes it a document, nor the other way round. */
function shortened(name: string): string {
  if (name.length <= LONGEST_NAME) return name
  const short = `${name.slice(0, LONGEST_NAME - KEPT_ENDING - 1)}…${name.slice(-KEPT_ENDING)}`
  // The system would replace half an emoji, and the file could not be opened by this name.
  return short.replace(/\p{Surrogate}/gu, '')
}

/** Saves under a name that no file holds yet; two saves of one name at the same moment both keep their file. */
export async function saveDownloadExclusive(folder: string, name: unknown, content: unknown): Promise<SavedFile> {
  if (!isBytes(content)) throw new Error('下载内容无效')
  return writeExclusive(folder, name, bytesOf(content)).catch(failToSave)
}

async function writeExclusive(folder: string, name: unknown, content: Buffer): Promise<SavedFile> {
  await mkdir(folder, { recursive: true })
  const proposed = sanitizeDownloadName(name)
  for (let taken = 0; ; taken++) {
    const filePath = join(folder, numbered(proposed, taken))
    const file = await open(filePath, 'wx').catch((error: NodeJS.ErrnoException) => {
      if (error.code === 'EEXIST') return undefined
      throw error
    })
    if (!file) continue
    try {
      await file.writeFile(content)
    } catch (error) {
      await file.close().catch(() => undefined)
      // Removes the partial file; if that fails too, the write error is the one to report.
      await rm(filePath, { force: true }).catch(() => undefined)
      throw error
    }
    await file.close()
    return { filePath }
  }
}

const REASONS = new Map([
  ['ENOSPC', '磁盘空间不足，'],
  ['EACCES', '没有写入权限，'],
  ['EPERM', '没有写入权限，'],
  ['EROFS', '没有写入权限，'],
])

/** Replaces the system's errors, which have a code and an English message; the client's own have neither. */
export function failToSave(error: NodeJS.ErrnoException): never {
  if (!error.code) throw error
  throw new Error(`${REASONS.get(error.code) ?? ''}无法保存下载文件`, { cause: error })
}

/**
 * What the client itself exports, and usual documents and pictures that can hold no program: the older office formats may
 * hold macros, and web pages and SVG pictures scripts.
 */
const DOCUMENT = /\.(bmp|csv|docx|gif|jpe?g|json|log|md|pdf|png|pptx|tsv|txt|webp|xlsx|zip)$/i

/**
 * Announces a saved file; a click opens it, or shows it in its folder when no program does. Other files than documents are
 * only shown: a service may have sent a program, and one click must not run it.
 */
export function notifyDownloadSaved(shell: DesktopShell, filePath: string): void {
  try {
    shell.showNotification('下载完成', `${basename(filePath)}\n点击打开文件`, () => {
      if (DOCUMENT.test(filePath)) shell.openFile(filePath).catch(() => shell.showInFolder(filePath))
      else shell.showInFolder(filePath)
    })
  } catch {
    // The file is saved even if the notification fails.
  }
}

/** Saves what a page exports, and announces it. */
export async function saveDownload(shell: DesktopShell, name: unknown, content: unknown): Promise<SavedFile> {
  const saved = await saveDownloadExclusive(shell.app.path('downloads'), name, content)
  notifyDownloadSaved(shell, saved.filePath)
  return saved
}

/**
 * Saves the files that pages offer as downloads of their own. The page doesn't learn how that ends, so a failure gets a
 * box. Only the client's own scripts make "blob:" URLs; for a file from the web the system asks the user.
 */
export function savePageDownloads(shell: DesktopShell): void {
  async function save({ window, name, read }: PageDownload) {
    try {
      // What can't be read, as after its page has gone, is no valid content.
      await saveDownload(shell, name, await read().catch(() => undefined))
    } catch (error) {
      await shell.showErrorBox('下载失败', `${name}\n${(error as Error).message}`, window)
    }
  }
  shell.handleDownloads?.((download) => {
    if (!download.url.startsWith('blob:')) return false
    void save(download)
    return true
  })
}

/** The legacy path, for HTML reports. */
export function saveReportFile(folder: string, name: unknown, content: unknown): SavedFile {
  if (!isBytes(content)) throw new Error('导出内容无效')
  const asked = withoutForbidden(basename(typeof name === 'string' && name ? name : '账户绩效报告.html'))
  const report = /\.html$/i.test(asked) ? asked : `${asked}.html`
  let taken = 0
  while (existsSync(join(folder, numbered(report, taken)))) taken++
  const filePath = join(folder, numbered(report, taken))
  writeFileSync(filePath, bytesOf(content))
  return { filePath }
}

/** "data.csv", then "data-1.csv", "data-2.csv" and on. */
function numbered(name: string, taken: number): string {
  if (taken === 0) return name
  const extension = extname(name)
  return `${name.slice(0, name.length - extension.length)}-${taken}${extension}`
}

function withoutForbidden(name: string): string {
  return withoutDirectionMarks(name).replace(/[<>:/\\|?*"\u0000-\u001f\u007f]/g, '-')
}

function isBytes(content: unknown): content is ArrayBuffer | ArrayBufferView {
  return content instanceof ArrayBuffer || ArrayBuffer.isView(content)
}

function bytesOf(content: ArrayBuffer | ArrayBufferView): Buffer {
  return content instanceof ArrayBuffer
    ? Buffer.from(content)
    : Buffer.from(content.buffer, content.byteOffset, content.byteLength)
}
