import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { checkRefusedLock } from './refused-lock'

test('a refused lock is another instance’s only where the folder can be written', () => {
  const folder = mkdtempSync(join(tmpdir(), 'refused-lock-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  checkRefusedLock(folder)
  expect(readdirSync(folder)).toEqual([])
  // No folder can be made below a file, not even by an administrator.
  writeFileSync(join(folder, 'file'), '')
  expect(() => checkRefusedLock(join(folder, 'file', 'Corvane'))).toThrow('ENOTDIR')
})
