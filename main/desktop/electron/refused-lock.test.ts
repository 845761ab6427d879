/*
 * Checks how a refused instance lock is told apart from a folder that cannot be written: a quiet
 * return stands for the first, an error for the second. The tests use real temporary folders and
 * remove them afterwards.
 */
import { mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { checkRefusedLock } from './refused-lock'

// The real functions keep working under `spy`, yet one of them can be made to fail.
vi.mock('node:fs', { spy: true })

function userFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'refused-lock-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return folder
}

test('a refused lock is another instance’s only where the folder can be written', () => {
  const folder = userFolder()
  checkRefusedLock(folder)
  expect(readdirSync(folder)).toEqual([])
  // No folder can be made below a file, not even by an administrator.
  writeFileSync(join(folder, 'file'), '')
  expect(() => checkRefusedLock(join(folder, 'file', 'Corvane'))).toThrow('ENOTDIR')
})

test('on a full disk the lock itself shows the other instance', () => {
  const folders = { windows: userFolder(), elsewhere: userFolder(), unlocked: userFolder() }
  writeFileSync(join(folders.windows, 'lockfile'), '')
  // The link ends in the test's own process id, which is surely running; its target need not
  // exist, as only its text is read.
  symlinkSync(`computer-${process.pid}`, join(folders.elsewhere, 'SingletonLock'))
  // Comes after the three folders are made, since userFolder needs the working function.
  vi.mocked(mkdtempSync).mockImplementation(() => {
    throw new Error('ENOSPC')
  })
  checkRefusedLock(folders.windows)
  checkRefusedLock(folders.elsewhere)
  expect(() => checkRefusedLock(folders.unlocked)).toThrow('ENOSPC')
})
