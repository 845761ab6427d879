import { STORAGE_KEYS, unsavedTextsDatabase } from '@/common/storage-keys'
import { withDeadline } from './requests/deadline'

// Text that the service does not have yet outlives the page here: the window may close at any moment, without asking.
// Each user has a database, whose entries are JSON texts by place, such as "factor:<id>" or "file:<path>".

const WRITE_DELAY_MS = 300
const OPEN_LIMIT_MS = 3000
const TEXTS = 'texts'

class UnsavedTexts {
  /** What the database does not have yet; an undefined value removes the entry. */
  private readonly changes = new Map<string, unknown>()
  private timer: ReturnType<typeof setTimeout> | undefined
  private database: IDBDatabase | undefined
  private readonly opening: Promise<void>
  private readonly opened: Promise<void>
  /** Reads have gone on without the database. */
  private isLate = false

  constructor(readonly userId: string) {
    this.opening = this.open()
    // Without a database the texts last as long as the page.
    this.opened = withDeadline(
      () => this.opening,
      undefined,
      () => (this.isLate = true),
      OPEN_LIMIT_MS,
    ).catch(() => undefined)
    // The last moment at which the page runs: a plain timer would come too late.
    globalThis.desktopApi?.onBeforeWindowClose(this.flush)
    window.addEventListener('pagehide', this.flush)
  }

  private open(): Promise<void> {
    return new Promise((resolve, reject) => {
      const request = indexedDB.open(unsavedTextsDatabase(this.userId))
      request.onupgradeneeded = () => request.result.createObjectStore(TEXTS)
      request.onerror = reject
      request.onsuccess = () => {
        this.database = request.result
        this.database.onversionchange = this.forget
        this.database.onclose = () => (this.database = undefined)
        // Whoever dropped a text by now has not seen what is kept.
        for (const [place, value] of this.changes) if (value === undefined) this.changes.delete(place)
        if (this.changes.size > 0) this.flush()
        resolve()
      }
    })
  }

  /** The user has signed out, which deletes the database. */
  private readonly forget = (): void => {
    this.database?.close()
    this.database = undefined
    this.changes.clear()
    if (current === this) current = undefined
  }

  private readonly flush = (): void => {
    clearTimeout(this.timer)
    this.timer = undefined
    if (!this.database || this.changes.size === 0) return
    const transaction = this.database.transaction(TEXTS, 'readwrite')
    const texts = transaction.objectStore(TEXTS)
    for (const [place, value] of this.changes) {
      if (value === undefined) texts.delete(place)
      else texts.put(JSON.stringify(value), place)
    }
    // A transaction that is still open when the page ends is undone.
    transaction.commit()
    this.changes.clear()
  }

  write(place: string, value: unknown): void {
    this.changes.set(place, value)
    this.timer ??= setTimeout(this.flush, WRITE_DELAY_MS)
  }

  /** The entries whose place begins with the given text. */
  async read(prefix: string): Promise<Map<string, unknown>> {
    await this.opened
    const found = await this.stored(prefix).catch(() => new Map<string, unknown>())
    for (const [place, value] of this.changes) if (place.startsWith(prefix)) found.set(place, value)
    return found
  }

  async opensLate(): Promise<boolean> {
    return this.opening.then(
      () => this.isLate,
      () => false,
    )
  }

  private stored(prefix: string): Promise<Map<string, unknown>> {
    return new Promise((resolve, reject) => {
      const found = new Map<string, unknown>()
      if (!this.database) return resolve(found)
      const transaction = this.database.transaction(TEXTS)
      transaction.objectStore(TEXTS).openCursor(IDBKeyRange.bound(prefix, `${prefix}\uffff`)).onsuccess = (event) => {
        const cursor = (event.target as IDBRequest<IDBCursorWithValue | null>).result
        if (!cursor) return resolve(found)
        found.set(String(cursor.key), JSON.parse(String(cursor.value)))
        cursor.continue()
      }
      transaction.onabort = reject
    })
  }
}

let current: UnsavedTexts | undefined

/** An expired login removes the user id before the page ends; its last texts still belong to that user. */
function textsOfUser(): UnsavedTexts | undefined {
  const userId = localStorage.getItem(STORAGE_KEYS.userId)
  if (userId && userId !== current?.userId) current = new UnsavedTexts(userId)
  return current
}

/** Replaces what is kept for this place, a moment later. The value must survive JSON and is not to be mutated. */
export const keepUnsavedText = (place: string, value: object): void => textsOfUser()?.write(place, value)

/** Call it once the text is saved or given up. */
export const dropUnsavedText = (place: string): void => textsOfUser()?.write(place, undefined)

/** Never fails: undefined when nothing is kept or it cannot be read. */
export const readUnsavedText = async (place: string): Promise<unknown> => (await readUnsavedTexts(place)).get(place)

/**
 * Resolves to true once the texts can be read that an earlier read may not have waited for: the database takes long to
 * open after a crash. False when it opened in time.
 */
export const unsavedTextsCameLate = async (): Promise<boolean> => (await textsOfUser()?.opensLate()) ?? false

/** All texts whose place begins with `prefix`, by place. */
export const readUnsavedTexts = async (prefix: string): Promise<Map<string, unknown>> =>
  (await textsOfUser()?.read(prefix)) ?? new Map<string, unknown>()
