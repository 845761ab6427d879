/*
 * Checks that a second claim on a folder gives nothing while the first one holds, and succeeds
 * once that one has ended.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { claimBuild } from './build-claim.js'

test('one process at a time builds in a folder', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'corvane-build-'))
  const endFirst = await claimBuild(folder)
  expect(await claimBuild(folder)).toBeUndefined()

  endFirst?.()
  const endNext = await claimBuild(folder)
  expect(endNext).toBeDefined()
  endNext?.()
})
