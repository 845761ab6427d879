/*
 * Checks how an update is decided and how release times are read. The decision cases spread small
 * changes over one release and one set of running versions that together need no update, so each
 * result comes from the case's own fields. One table expects a plan, the other expects null. The
 * plan rests on the strict date reader, which is also tested directly; the zoned reader is tested
 * by itself.
 */
import { describe, expect, it } from 'vitest'
import { normalizeReleaseDate, parseZonedDateTime } from './release-dates'
import { computeUpdatePlan, type RunningVersions, type VersionRecord } from './updates'

describe('computeUpdatePlan', () => {
  const release: VersionRecord = {
    update_type: 'both',
    force_update: false,
    latest_client_version: '2.0.0',
    latest_server_version: '1.5.0',
    release_date: '2026-12-03 18:11:17',
    release_notes: [],
    client_download_url: {},
    server_download_url: {},
  }
  // The client's version is below the release's 2.0.0, yet no update is due: the build and release
  // times are equal, and without a minimum only the times decide for the client.
  const running: RunningVersions = {
    clientVersion: '1.0.0',
    clientBuildId: '2026-12-03 18:11:17',
    serverVersion: '1.5.0',
  }
  // One second before the release, the smallest step that makes the release newer than the build.
  const before = { clientBuildId: '2026-12-03 18:11:16' }

  it.each<[string, object, object, string]>([
    ['client and backend are the newest', {}, {}, 'nothing'],
    ['the release is of the build’s second, with a "T"', { release_date: '2026-12-03T18:11:17' }, {}, 'nothing'],
    ['the release is a second younger than the build', {}, before, 'client'],
    ['the backend is older', {}, { serverVersion: '1.5.0-rc.1' }, 'server'],
    ['no backend is installed', {}, { serverVersion: null }, 'server'],
    [
      'no backend is installed, for a client release',
      { update_type: 'client_only' },
      { serverVersion: null },
      'nothing',
    ],
    [
      'a backend release without a date',
      { update_type: 'server_only', release_date: null },
      { serverVersion: '1.4.0' },
      'server',
    ],
    [
      'both are old and the release is forced',
      { force_update: 1 },
      { ...before, serverVersion: '1.4.0' },
      'client server required',
    ],
    ['a forced release that is installed', { force_update: true }, {}, 'nothing'],
    [
      'the client is below its minimum',
      { update_type: 'server_only', min_supported_client_version: '1.1.0' },
      before,
      'client required',
    ],
    ['a client below its minimum that was built since', { min_supported_client_version: '1.1.0' }, {}, 'nothing'],
    [
      'the backend is below its minimum',
      { min_supported_server_version: '1.2.0', update_type: 'client_only' },
      { serverVersion: '1.1.9' },
      'server required',
    ],
  ])('%s', (_case, changes, own, expected) => {
    const plan = computeUpdatePlan({ ...release, ...changes }, { ...running, ...own })
    const found = (['client', 'server', 'required'] as const).filter((part) => plan?.[part]).join(' ')
    expect(found || 'nothing').toBe(expected)
    // A null plan would also read as "nothing" above; here its undefined is not false, so the case
    // fails.
    expect(plan?.hasUpdate).toBe(expected !== 'nothing')
  })

  // The optional third value changes the running versions. A null date fails only where the
  // client's date is needed, but an impossible date fails even for a backend release.
  it.each<[string, unknown, object?]>([
    ['a list', [release]],
    ['an unknown kind', { ...release, update_type: 'all' }],
    ['a text as force mark', { ...release, force_update: '1' }],
    ['an unreadable version', { ...release, latest_server_version: '1.5' }],
    ['an unreadable minimum', { ...release, min_supported_server_version: '' }],
    ['a minimum above the release', { ...release, min_supported_client_version: '2.0.1' }],
    [
      'an unreadable client beside a minimum',
      { ...release, min_supported_client_version: '1.0.0' },
      { clientVersion: '' },
    ],
    ['no date for the client', { ...release, release_date: null }],
    ['an impossible date', { ...release, update_type: 'server_only', release_date: '2026-02-30 00:00:00' }],
  ])('decides nothing on %s', (_case, record, own) => {
    expect(computeUpdatePlan(record, { ...running, ...own })).toBeNull()
  })
})

it('reads release dates strictly', () => {
  expect(normalizeReleaseDate(' 2026-12-03T18:11:16 ')).toBe('2026-12-03 18:11:16')
  // February 30 and hour 24 roll over to another day, so the time read back differs from the text.
  // The others lack the exact form or are no string.
  for (const text of ['2026-02-30 00:00:00', '2026-01-01 24:00:00', '2026-01-01 00:00:00Z', '2026-01-01', 5]) {
    expect(normalizeReleaseDate(text)).toBeNull()
  }
})

// Without a zone, 18:11 is Beijing's and becomes 10:11 UTC; at -05:30 the offset is added, giving
// 23:41. The fraction ".5" is padded to 500 milliseconds.
it.each([
  ['2026-12-03 18:11:16', '2026-12-03T10:11:16.000Z'],
  ['2026-12-03T18:11:16.5Z', '2026-12-03T18:11:16.500Z'],
  ['2026-12-03T18:11:16-05:30', '2026-12-03T23:41:16.000Z'],
  [new Date(5), '1970-01-01T00:00:00.005Z'],
  ['2026-12-03T18:11:16+24:00', null],
  ['2026-12-03T18:61:16Z', null],
  [new Date(NaN), null],
  [1, null],
])('%s is the moment %s', (value, moment) => {
  const time = parseZonedDateTime(value)
  // Null is kept apart because `new Date(null)` would be the epoch, a valid moment.
  expect(time === null ? null : new Date(time).toISOString()).toBe(moment)
})
