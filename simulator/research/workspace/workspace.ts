import { createHash } from 'node:crypto'
import { conflict, missing, Refusal } from '../refusal'
import type { Sheet } from './formats/sheets'
import { extensionOf, isReadOnly, isWithin, nameOf, OFFICIAL_SKILLS, parentOf, SYSTEM_DIRECTORIES } from './paths'

/** Lazy, so that a large sample file costs nothing until somebody opens it. */
export interface FileContent {
  bytes(): Buffer
  /** Saves a generated workbook from being packed and parsed again for its preview. */
  sheets?(): Sheet[]
}

/** Marks the target of a copy that was interrupted. */
export interface UnfinishedCopy {
  operation_status: 'pending' | 'conflict'
  operation_request_id: string
  source_path: string
  target_path: string
}

interface Entry {
  /** Absent for a directory. */
  content?: FileContent
  /** Of a file's bytes, or of a directory's listing. */
  revision: number
  unfinished?: UnfinishedCopy
}

const LANGUAGES: Record<string, string> = { py: 'python', json: 'json', md: 'markdown' }
const MAX_TEXT_BYTES = 2 * 1024 * 1024

/** What the editor may hold. */
export function checkTextSize(bytes: number): void {
  if (bytes > MAX_TEXT_BYTES) throw new Refusal(413, 'FILE_TOO_LARGE')
}

export function contentOf(data: string | Uint8Array): FileContent {
  const bytes = Buffer.from(data)
  return { bytes: () => bytes }
}

/** One user's file tree, in memory. Callers validate paths and check write permission. */
export class Workspace {
  private readonly entries = new Map<string, Entry>([['', { revision: 0 }]])
  /** Shown with every directory. */
  warnings: string[] = []
  private lastRevision = 0

  constructor() {
    for (const path of SYSTEM_DIRECTORIES) this.makeDirectory(path)
  }

  typeOf(path: string): 'file' | 'directory' | undefined {
    const entry = this.entries.get(path)
    return entry && (entry.content ? 'file' : 'directory')
  }

  revisionOf(path: string): string | null {
    const entry = this.entries.get(path)
    return entry ? `r${entry.revision}` : null
  }

  /** The path itself and everything below it, parents first. */
  pathsWithin(root: string): string[] {
    return [...this.entries.keys()].filter((path) => path !== '' && isWithin(path, root)).sort()
  }

  /** Directories first, then by name. */
  list(directory: string) {
    const type = this.typeOf(directory)
    if (type !== 'directory') throw type ? new Refusal(422, 'NOT_DIRECTORY') : missing('NOT_FOUND')
    return this.pathsWithin(directory)
      .filter((path) => parentOf(path) === directory)
      .map((path) => this.describe(path))
      .sort((a, b) => a.type.localeCompare(b.type) || a.name.localeCompare(b.name, 'en', { numeric: true }))
  }

  describe(path: string) {
    const { unfinished } = this.entries.get(path)!
    return {
      path,
      name: nameOf(path),
      type: this.typeOf(path)!,
      ...accessOf(path),
      ...(unfinished && { incomplete: true, operation_pending: true, ...unfinished }),
    }
  }

  file(path: string): FileContent {
    const entry = this.entries.get(path)
    if (!entry) throw missing('NOT_FOUND')
    if (!entry.content) throw new Refusal(422, 'NOT_FILE')
    return entry.content
  }

  /** Undefined where there is no such file. */
  textOf(path: string): string | undefined {
    return this.entries.get(path)?.content?.bytes().toString()
  }

  etagOf = (path: string): string => createHash('sha256').update(this.file(path).bytes()).digest('hex')

  /** The file as the editor reads it. */
  document(path: string) {
    const bytes = this.file(path).bytes()
    checkTextSize(bytes.length)
    const content = bytes.toString()
    if (bytes.includes(0) || !bytes.equals(Buffer.from(content))) throw new Refusal(415, 'UNSUPPORTED_TEXT')
    const language = LANGUAGES[extensionOf(path)] ?? 'plaintext'
    return { path, content, etag: this.etagOf(path), revision: this.revisionOf(path), language, ...accessOf(path) }
  }

  /** Creates missing parent directories. */
  write(path: string, content: string | FileContent): void {
    if (this.typeOf(path) === 'directory') throw conflict('NOT_FILE')
    this.put(path, typeof content === 'string' ? contentOf(content) : content)
  }

  makeDirectory(path: string): void {
    if (this.typeOf(path) === 'file') throw conflict('NOT_DIRECTORY')
    if (!this.entries.has(path)) this.put(path)
  }

  remove(root: string): void {
    for (const path of this.pathsWithin(root)) this.entries.delete(path)
    this.touch(parentOf(root))
  }

  copy(source: string, target: string, limit = Infinity): void {
    for (const path of this.pathsWithin(source).slice(0, limit)) {
      this.put(target + path.slice(source.length), this.entries.get(path)!.content)
    }
  }

  markUnfinished(unfinished: UnfinishedCopy): void {
    this.entries.get(unfinished.target_path)!.unfinished = unfinished
    this.touch(parentOf(unfinished.target_path))
  }

  unfinishedCopyAt = (path: string): UnfinishedCopy | undefined => this.entries.get(path)?.unfinished

  /** Generated workbooks count as 1 MiB: measuring them would mean building them. */
  usedBytes(): number {
    const sizeOf = ({ content }: Entry) => (content?.sheets ? 2 ** 20 : (content?.bytes().length ?? 0))
    return [...this.entries.values()].reduce((total, entry) => total + sizeOf(entry), 0)
  }

  private put(path: string, content?: FileContent): void {
    const before = this.entries.get(path)
    this.makeDirectory(parentOf(path))
    this.entries.set(path, { content, revision: ++this.lastRevision })
    if (!before || before.unfinished) this.touch(parentOf(path))
  }

  private touch(directory: string): void {
    const entry = this.entries.get(directory)
    if (entry) entry.revision = ++this.lastRevision
  }
}

function accessOf(path: string) {
  const isOfficial = isWithin(path, OFFICIAL_SKILLS)
  return { read_only: isReadOnly(path), ...(isOfficial ? { source: 'official_skill', version: '1.4.0' } : {}) }
}
