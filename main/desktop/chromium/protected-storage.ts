/*
 * Encrypts text with AES-256-GCM under a key kept in a file. Each result is one buffer of nonce,
 * tag and ciphertext in this order, and `decrypt` cuts it at the same offsets. The key is read, or
 * created, at first use and then stays in memory.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import type { ProtectedStorage } from '../shell'

const NONCE_BYTES = 12
const TAG_BYTES = 16

/** Encrypts with a random key stored in the user folder, so that a development run does not touch the system keyring. */
export function createProtectedStorage(keyFile: string, available: boolean): ProtectedStorage {
  let key: Buffer | undefined
  const ownKey = () => (key ??= readOrCreateKey(keyFile))
  return {
    available: () => available,
    encrypt(text) {
      // GCM must not see a nonce twice under one key, so each text gets a fresh one.
      const nonce = randomBytes(NONCE_BYTES)
      const cipher = createCipheriv('aes-256-gcm', ownKey(), nonce)
      const hidden = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      // The tag exists only after `final()`. "abc" becomes 12 + 16 + 3 = 31 bytes.
      return Buffer.concat([nonce, cipher.getAuthTag(), hidden])
    },
    decrypt(bytes) {
      const decipher = createDecipheriv('aes-256-gcm', ownKey(), bytes.subarray(0, NONCE_BYTES))
      decipher.setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES))
      // `final()` throws if the key, nonce, tag or ciphertext does not match, so altered bytes
      // yield no text.
      const text = Buffer.concat([decipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES)), decipher.final()])
      return text.toString('utf8')
    },
  }
}

function readOrCreateKey(file: string): Buffer {
  mkdirSync(dirname(file), { recursive: true })
  try {
    // The "wx" flag refuses to overwrite: a new key would make everything encrypted under the old
    // one unreadable.
    writeFileSync(file, randomBytes(32), { mode: 0o600, flag: 'wx' })
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
  }
  return readFileSync(file)
}
