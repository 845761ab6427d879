import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { AuthTokenRecord, ClosePreference, SavedCredentials } from '@/common/bridge'
import type { ProtectedStorage } from '../desktop/shell'
import type { Clock, Host } from '../host'

const RETRY_MS = 1000

interface UserRecord<Value, Empty> {
  read(): Value | Empty
  write(value: Value): void
  clear(): void
}

/**
 * The small records that outlive the pages' own storage. Only what the disk has not taken yet is in memory, and no
 * failure reaches a caller.
 */
export interface UserRecords {
  savedLogin: UserRecord<AuthTokenRecord, null>
  savedCredentials: UserRecord<SavedCredentials, null>
  closePreference: UserRecord<ClosePreference, null>
  riskDisclosure: UserRecord<unknown, unknown>
}

export function createUserRecords({ shell, clock }: Pick<Host, 'shell' | 'clock'>): UserRecords {
  const userData = shell.app.path('userData')
  const file = (name: string, tag: string) => createJsonFile(join(userData, name), tag, clock)
  return {
    savedLogin: secretRecord(shell.protectedStorage, file('auth-token.json', '[免登录]'), 'token'),
    savedCredentials: secretRecord(shell.protectedStorage, file('saved-credentials.json', '[记住密码]'), 'credentials'),
    closePreference: closePreferenceRecord(file('close-pref.json', '[关闭偏好]')),
    riskDisclosure: riskDisclosureRecord(file('risk-disclosure.json', '[风险告知书]')),
  }
}

interface JsonFile {
  readonly tag: string
  /** Undefined when the file is missing or empty; throws when it is damaged. */
  read(): unknown
  write(value: unknown): void
  clear(): void
}

function createJsonFile(path: string, tag: string, clock: Clock): JsonFile {
  /**
   * Says that the file no longer counts, though another program has kept it from being deleted. It names the file by its
   * time: one that was written later, perhaps by an older client, counts.
   */
  const mark = `${path}.cleared`
  const fileTime = () => String(statSync(path, { throwIfNoEntry: false })?.mtimeMs)
  /** The newest change, until the file can take it: a scanner or a backup may hold it for a while. */
  let pending: { value: unknown; stop: () => void } | undefined

  /** Undefined deletes the file. A folder on another computer may need long to fail, so the tries become rarer. */
  function change(value: unknown, retryMs = RETRY_MS): void {
    pending?.stop()
    pending = undefined
    try {
      if (value === undefined) deleteFile()
      else writeFile(value)
      rmSync(mark, { force: true })
    } catch (error) {
      console.error(`${tag} ${value === undefined ? '清除' : '写入'}失败:`, error)
      pending = { value, stop: clock.after(retryMs, () => change(value, 2 * retryMs)) }
    }
  }

  function deleteFile(): void {
    try {
      rmSync(path, { force: true })
    } catch (error) {
      // The client may end before the next try.
      writeFileSync(mark, fileTime())
      throw error
    }
  }

  /** A full disk may have left the mark empty. */
  const isCleared = () => existsSync(mark) && fileTime().startsWith(readFileSync(mark, 'utf8'))

  function writeFile(value: unknown): void {
    mkdirSync(join(path, '..'), { recursive: true })
    writeFileSync(path, JSON.stringify(value, null, 2), { flush: true })
  }

  return {
    tag,
    read() {
      if (!pending && isCleared()) change(undefined)
      if (pending) return pending.value
      const text = existsSync(path) ? readFileSync(path, 'utf8') : ''
      return text.trim() ? JSON.parse(text) : undefined
    },
    write: (value) => change(value),
    clear: () => change(undefined),
  }
}

/** A record stored encrypted under one key; without protected storage it is neither written nor read. */
function secretRecord<Value>(storage: ProtectedStorage, file: JsonFile, key: string): UserRecord<Value, null> {
  return {
    read() {
      try {
        if (!storage.available()) return null
        const secret = field(file.read(), key)
        if (typeof secret !== 'string' || !secret) return null
        return JSON.parse(storage.decrypt(Buffer.from(secret, 'base64')))
      } catch (error) {
        console.error(`${file.tag} 读取/解密失败:`, error)
        return null
      }
    },
    write(value) {
      try {
        if (!storage.available()) {
          console.warn(`${file.tag} 系统安全存储不可用，跳过写入`)
          return
        }
        file.write({ [key]: storage.encrypt(JSON.stringify(value ?? {})).toString('base64') })
      } catch (error) {
        console.error(`${file.tag} 写入失败:`, error)
      }
    },
    clear: file.clear,
  }
}

function closePreferenceRecord(file: JsonFile): UserRecord<ClosePreference, null> {
  const known = (action: unknown) => action === 'quit' || action === 'minimize'
  return {
    read() {
      try {
        const action = field(file.read(), 'action')
        return known(action) ? (action as ClosePreference) : null
      } catch {
        // An unreadable preference is no preference: the client asks.
        return null
      }
    },
    write: (action) => {
      if (known(action)) file.write({ action })
    },
    clear: file.clear,
  }
}

function riskDisclosureRecord(file: JsonFile): UserRecord<unknown, unknown> {
  return {
    read() {
      try {
        return file.read() ?? {}
      } catch (error) {
        console.error(`${file.tag} 读取失败:`, error)
        return {}
      }
    },
    write: (value) => file.write(value ?? {}),
    clear: file.clear,
  }
}

function field(value: unknown, key: string): unknown {
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>)[key] : undefined
}
