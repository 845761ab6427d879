/*
 * Runs the user records against files in the fake shell's per-user folder, while deleting and
 * writing fail for one file name that a test can hold. A second createUserRecords on the same host
 * plays a restart: a change still pending in memory stays with the old object, and the new one
 * knows only the disk. Retries run on fake time, so a test decides when a held file is tried
 * again.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { FakeShell } from '../desktop/testing/fake-shell'
import type { Host } from '../host'
import { fakeHost, useFakeTime } from '../testing/fake-host'
import { createUserRecords } from './user-records'

/** What another program holds, as Windows lets it: nobody else can write or delete that file. */
const held = vi.hoisted(() => ({ name: '' }))
vi.mock(import('node:fs'), async (original) => {
  const fs = await original()
  const unlessHeld = <Action extends (path: never, ...rest: never[]) => void>(action: Action) =>
    ((path: string, ...rest: never[]) => {
      // The match is on the end of the path: holding "auth-token.json" still lets
      // "auth-token.json.cleared" be written. An empty name holds nothing.
      if (held.name && String(path).endsWith(held.name)) throw new Error('EBUSY')
      action(path as never, ...rest)
    }) as unknown as Action
  return { ...fs, rmSync: unlessHeld(fs.rmSync), writeFileSync: unlessHeld(fs.writeFileSync) }
})

const login = { token: 'abc', userId: '7' }
let host: Host
let shell: FakeShell
const file = (name: string) => join(shell.app.path('userData'), name)

beforeEach(() => {
  // The object is shared by the whole module, so a hold would otherwise carry over into the next
  // test.
  held.name = ''
  ;({ host, shell } = fakeHost())
  mkdirSync(shell.app.path('userData'), { recursive: true })
})

test('the saved login is stored encrypted and survives a restart', () => {
  createUserRecords(host).savedLogin.write(login)
  expect(readFileSync(file('auth-token.json'), 'utf8')).not.toContain('abc')
  const { savedLogin } = createUserRecords(host)
  expect(savedLogin.read()).toEqual(login)
  savedLogin.clear()
  expect(savedLogin.read()).toBeNull()
  expect(existsSync(file('auth-token.json'))).toBe(false)
})

test('a login that could not be deleted is never read again, and its deletion leaves a new login alone', async () => {
  const wait = useFakeTime()
  const signOutWhileHeld = () => {
    const { savedLogin } = createUserRecords(host)
    savedLogin.write(login)
    // The mark then holds the time "0", which cannot be the beginning of a present-day time, so a
    // login written later counts.
    utimesSync(file('auth-token.json'), 0, 0)
    held.name = 'auth-token.json'
    savedLogin.clear()
    expect(savedLogin.read()).toBeNull()
    return savedLogin
  }
  const saved = () => createUserRecords(host).savedLogin.read()

  signOutWhileHeld()
  // The client is killed.
  vi.clearAllTimers()
  const { savedLogin } = createUserRecords(host)
  // This read is needed: it finds the mark and starts the deletion again, which the killed client
  // can no longer do.
  expect(savedLogin.read()).toBeNull()
  held.name = ''
  await wait(5000)
  expect(readdirSync(shell.app.path('userData'))).toEqual([])

  const next = { token: 'next', userId: '8' }
  // In turn the new login cannot be written, the old mark cannot be deleted, and nothing is held.
  // In the first case read() answers from memory.
  for (const stillHeld of ['auth-token.json', 'auth-token.json.cleared', '']) {
    const records = signOutWhileHeld()
    held.name = stillHeld
    records.write(next)
    expect(records.read()).toEqual(next)
    // The mark of the last login may still be there when the client is killed.
    if (stillHeld !== 'auth-token.json') expect(saved()).toEqual(next)
    held.name = ''
    // Covers the retry after one second, and would also reveal a deletion of the old login that
    // write() had failed to stop.
    await wait(60_000)
    expect(saved()).toEqual(next)
  }
})

test('without protected storage the login is neither written nor read', () => {
  const { savedLogin } = createUserRecords(host)
  savedLogin.write(login)
  shell.protectedStorage.available = () => false
  expect(savedLogin.read()).toBeNull()
  createUserRecords(host).savedCredentials.write({ countryCode: '+86', phoneNumber: '1', password: 'x' })
  expect(existsSync(file('saved-credentials.json'))).toBe(false)
})

test.each([
  ['saved-credentials.json', '{"credentials": "AAAA"}', 'savedCredentials', null],
  ['auth-token.json', '{"token": ""}', 'savedLogin', null],
  ['close-pref.json', '{"action": "hide"}', 'closePreference', null],
  ['close-pref.json', '{', 'closePreference', null],
  ['risk-disclosure.json', '{', 'riskDisclosure', {}],
  ['risk-disclosure.json', '', 'riskDisclosure', {}],
] as const)('%s holding %s reads as nothing', (name, content, record, empty) => {
  // A lone "{" makes JSON.parse throw, while an empty file reads as undefined; each record turns
  // both into its own empty value.
  writeFileSync(file(name), content)
  expect(createUserRecords(host)[record].read()).toEqual(empty)
})

test('an unknown close preference keeps the old one', () => {
  const { closePreference } = createUserRecords(host)
  closePreference.write('quit')
  closePreference.write('cancel' as 'quit')
  expect(closePreference.read()).toBe('quit')
})
