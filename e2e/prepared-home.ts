/*
 * Prepares a home directory as if the desktop app had already been started and signed in.
 * `installBackend` unpacks the backend package, and `saveLogin` logs in at the account service,
 * asks for the user with the token it got, and writes both, encrypted, into the app's data folder.
 * Each creates the folder it fills, so neither needs the other to run first.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ApiEnvelope } from '@/common/envelope'
import { createProtectedStorage } from '@/main/desktop/chromium/protected-storage'
import { DEMO_LOGIN, md5Hex } from '@/simulator/users'
import { dist } from '@/tools/build-info.js'

export const backendRoot = (home: string) => join(home, 'Local', 'Corvane', 'backend')
export const userData = (home: string) => join(home, '.config', 'Corvane')

/** What the first start leaves behind. */
export function installBackend(home: string): void {
  mkdirSync(backendRoot(home), { recursive: true })
  execFileSync('unzip', ['-q', join(dist, 'packages/linux/velko_trading.zip'), '-d', backendRoot(home)])
}

/** What a login leaves behind: the main process opens the main window with it. */
export async function saveLogin(home: string, accountService: string): Promise<void> {
  const { countryCode, phone, password } = DEMO_LOGIN
  const credentials = { countryCode, phone, password: md5Hex(password) }
  const token = await request<string>(`${accountService}/login/pw`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(credentials),
  })
  const user = await request<{ id: number }>(`${accountService}/user/info`, { headers: { authorization: token } })

  mkdirSync(userData(home), { recursive: true })
  const storage = createProtectedStorage(join(userData(home), 'storage-key'), true)
  // The numeric id is stored as text, so id 7 becomes `"userId":"7"`. Base64 lets the encrypted
  // bytes stand in a JSON string.
  const record = storage.encrypt(JSON.stringify({ token, userId: String(user.id) })).toString('base64')
  writeFileSync(join(userData(home), 'auth-token.json'), JSON.stringify({ token: record }))
}

async function request<T>(url: string, init: RequestInit): Promise<T> {
  const envelope = (await (await fetch(url, init)).json()) as ApiEnvelope<T>
  // The envelope carries its own code, and the HTTP status is not looked at. A body that is not
  // JSON already rejects at `json()` above.
  if (envelope.code !== 200) throw new Error(`${url} responded ${envelope.code} ${envelope.message}`)
  return envelope.data as T
}
