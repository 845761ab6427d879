/*
 * Checks that the build time is written in China's time zone, whatever the zone of the machine.
 * New York is 12 or 13 hours behind, so local time would miss the one-minute limit.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { parseZonedDateTime } from '@/common/release-dates'

test('a build made in any time zone is dated as its client reads the date', () => {
  const folder = mkdtempSync(join(tmpdir(), 'corvane-build-'))
  const env = { ...process.env, TZ: 'America/New_York', CORVANE_DIST: folder }
  const script = "import('./tools/build-info.js').then((tool) => console.log(tool.writeBuildInfo().buildId))"
  // A process of its own loads the module with this time zone and output folder.
  const buildId = execFileSync(process.execPath, ['-e', script], { env, encoding: 'utf8' })
  rmSync(folder, { recursive: true })
  expect(Math.abs(Date.now() - parseZonedDateTime(buildId)!)).toBeLessThan(60_000)
})
