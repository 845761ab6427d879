import { STORAGE_KEYS, unsavedTextsDatabase } from '@/common/storage-keys'
import { withDeadline } from './requests/deadline'

// Text that the service does not have yet outlives the page here: the window may close at any moment, without asking.
// Each user has a database, whose entries are JSON texts by place, such as "factor:<id>" or "file:<path>".

const WRITE_DELAY_MS = 300
/** A full disk, or a program that holds the files of the database, closes it or keeps it closed. */
const RETRY_DELAY_MS = 1000
const OPEN_LIMIT_MS = 3000
const TEXTS = 'texts'

const openDatabase = (name: string) =>
  new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open(name)
    request.onupgradeneeded = () => request.result.createObjectStore(TEXTS)
    request.onerror = reject
    request.onsuccess = () => resolve(request.result)
  })

class UnsavedTexts {
  /** What the database does not have yet; an undefined value removes the entry. */
  private readonly changes = new Map<string, unknown>()
  /** What the database holds, for whoever asks while it is closed. */
  private readonly known = new Map<string, unknown>()
  private timer: ReturnType<typeof setTimeout> | undefined
  private database: IDBDatabase | undefined
  private isOpening = false
  private isForgotten = false
  private onOpened = () => {}
  /** The first time. */
  private readonly opening = new Promise<void>((resolve) => (this.onOpened = resolve))
  private readonly opened: Promise<void>
  /** Reads have gone on without the database. */
  private isLate = false

  constructor(readonly userId: string) {
    // Without a database the texts last as long as the page.
    this.opened = withDeadline(
      () => this.open(),
      undefined,
      () => undefined,
      OPEN_LIMIT_MS,
    )
      .catch(() => undefined)
      .then(() => {
        this.isLate = !this.database
      })
    // The last moment at which the page runs: a plain timer would come too late.
    globalThis.desktopApi?.onBeforeWindowClose(this.flush)
    window.addEventListener('pagehide', this.flush)
    window.addEventListener(unsavedTextsDatabase(userId), this.forget)
  }

  private async open(): Promise<void> {
    if (this.isOpening) return
    this.isOpening = true
    try {
      const database = await openDatabase(unsavedTextsDatabase(this.userId))
      database.onversionchange = this.forget
      database.onclose = () => {
        this.database = undefined
        this.flushIn(RETRY_DELAY_MS)
      }
      this.database = database
      this.onOpened()
      this.flush()
      // Later a full disk may close it before anybody has asked.
      await this.stored('')
    } catch {
      this.flushIn(RETRY_DELAY_MS)
    }
    this.isOpening = false
  }

  /** The user has signed out, which deletes the database. */
  private readonly forget = (): void => {
    this.isForgotten = true
    this.database?.close()
    this.database = undefined
    this.changes.clear()
    this.known.clear()
    if (current === this) current = undefined
  }

  private flushIn(delayMs: number): void {
    this.timer ??= setTimeout(this.flush, delayMs)
  }

  private readonly flush = (): void => {
    clearTimeout(this.timer)
    this.timer = undefined
    if (this.isForgotten) return
    if (!this.database) return void this.open()
    // Each by itself: a small text may still fit on the disk when a large one doesn't.
    for (const [place, value] of [...this.changes]) this.store(this.database, place, value)
  }

  private store(database: IDBDatabase, place: string, value: unknown): void {
    this.known.set(place, value)
    this.changes.delete(place)
    const tryAgain = () => {
      // Another text may have come to the same place since.
      if (!this.changes.has(place)) this.changes.set(place, this.known.get(place))
      this.flushIn(RETRY_DELAY_MS)
    }
    try {
      const transaction = database.transaction(TEXTS, 'readwrite')
      transaction.onabort = tryAgain
      const texts = transaction.objectStore(TEXTS)
      if (value === undefined) texts.delete(place)
      else texts.put(JSON.stringify(value), place)
      // A transaction that is still open when the page ends is undone.
      transaction.commit()
    } catch {
      // The database is being closed.
      tryAgain()
    }
  }

  write(place: string, value: unknown): void {
    // Whoever drops a text that could not be read has not seen what is kept.
    const isUnseen = !this.database && !this.known.has(place)
    if (value === undefined && isUnseen) this.changes.delete(place)
    else this.changes.set(place, value)
    this.flushIn(WRITE_DELAY_MS)
  }

  /** The entries whose place begins with the given text. */
  async read(prefix: string): Promise<Map<string, unknown>> {
    await this.opened
    const found = await this.stored(prefix).catch(() => this.known)
    return new Map([...found, ...this.changes].filter(([place]) => place.startsWith(prefix)))
  }

  async opensLate(): Promise<boolean> {
    await this.opening
    return this.isLate
  }

  private stored(prefix: string): Promise<Map<string, unknown>> {
    return new Promise((resolve, reject) => {
      const found = new Map<string, unknown>()
      if (!this.database) return reject()
      const transaction = this.database.transaction(TEXTS)
      transaction.objectStore(TEXTS).openCursor(IDBKeyRange.bound(prefix, `${prefix}\uffff`)).onsuccess = (event) => {
        const cursor = (event.target as IDBRequest<IDBCursorWithValue | null>).result
        if (!cursor) return resolve(found)
        const place = String(cursor.key)
        found.set(place, JSON.parse(String(cursor.value)))
        if (!this.known.has(place)) this.known.set(place, found.get(place))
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
