/*
 * Checks when a user is asked to accept the risk disclosures and what is stored on acceptance.
 */
import { expect, test, vi } from 'vitest'

const current = { version: 'v20260430', agreedAt: '2026-05-02T01:30:00.000Z' }

/** Simulates a fresh start of the client, with nothing cached. */
async function freshWindow(stored: unknown) {
  const setRiskDisclosure = vi.fn(async () => undefined)
  vi.stubGlobal('desktopApi', { getRiskDisclosure: async () => stored, setRiskDisclosure })
  // The module keeps its first read in a variable; without the reset, later cases would see the
  // record of an earlier one.
  vi.resetModules()
  return { ...(await import('./agreement')), setRiskDisclosure }
}

// User 0 is never asked. Others are asked unless both kinds are accepted in the current version,
// so a null record, a missing kind or an outdated one is enough.
test.each([
  ['0', {}, false],
  ['42', {}, true],
  ['42', null, true],
  ['42', { 42: { agent: current } }, true],
  ['42', { 42: { agent: current, workflow: { ...current, version: 'v1' } } }, true],
  ['42', { 42: { agent: current, workflow: current } }, false],
])('user %s with %o is asked: %s', async (userId, stored, asked) => {
  const { needsRiskDisclosure } = await freshWindow(stored)
  expect(await needsRiskDisclosure(userId)).toBe(asked)
})

test('an acceptance is merged into the record without changing other entries', async () => {
  const others = { 7: { agent: { version: 'v1', agreedAt: '' } }, note: 'kept' }
  const { recordRiskDisclosureAgreement, setRiskDisclosure } = await freshWindow({ ...others, 42: { agent: current } })
  // Returns before anything is stored, hence the single save expected below.
  await recordRiskDisclosureAgreement('0', 'agent')
  await recordRiskDisclosureAgreement('42', 'workflow')
  const workflow = { version: 'v20260430', agreedAt: expect.stringMatching(/^\d{4}-.*\.\d{3}Z$/) }
  // The whole record is written back, so user 7, the note and the earlier agent acceptance must
  // all survive.
  expect(setRiskDisclosure).toHaveBeenCalledExactlyOnceWith({ ...others, 42: { agent: current, workflow } })
})
