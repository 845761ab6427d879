/*
 * Drives the asset editor store for a factor through typing, saving, polling, conflicts, discards
 * and closing, against a service held in memory and on a fake clock. Tests play the other writer
 * by changing the service's asset directly, then let a poll, a sync or a save meet that change.
 * Stopping the scope closes the document; opening again with the same service and user id is the
 * next page, which finds the kept draft. Answers queued for one call are used up in order, so they
 * have to be set before the request they are meant for.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { toast } from '@/renderer/ui/overlays/toast'
import { forgetText } from '../shared/text-writes'
import { failure, fakeAssetService } from '../testing/fake-assets'
import { useAssetEditor } from './use-asset-editor'

afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

async function openStore(service = fakeAssetService('factor'), userId = randomUuid()) {
  // A second page in the same test goes on with the same clock, on which delayed answers to the
  // first page may still be waiting.
  if (!vi.isFakeTimers()) vi.useFakeTimers()
  // Drafts belong to a user. The random default keeps a test from finding the draft of another;
  // tests that open a next page pass a fixed name.
  stubPage({ userid: userId })
  const id = ref('a1')
  const scope = effectScope()
  const store = scope.run(() => useAssetEditor('factor', () => id.value))!
  onTestFinished(() => scope.stop())
  // Advancing by nothing still lets settled promises run, so the document is normally loaded when
  // the store is handed over.
  await vi.advanceTimersByTimeAsync(0)
  const writes = () => service.saveSource.mock.calls.map(([, change]) => change)
  return { service, store, id, scope, writes }
}

type Opened = Awaited<ReturnType<typeof openStore>>

test('text typed during a save follows in a second write, and the configuration after the source', async () => {
  const { service, store, writes } = await openStore()
  Object.assign(store, { code: 'two', title: '反转' })
  // The first request takes 'two' before 'three' is assigned. Its answer makes 'two' the baseline
  // at revision 2, the source is still behind, and a second pass under the same promise sends
  // 'three' on that revision.
  const saved = store.save()
  store.code = 'three'
  expect(await saved).toBe(true)
  expect(writes()).toMatchObject([
    { code: 'two', base_source_revision: 1 },
    { code: 'three', base_source_revision: 2 },
  ])
  expect(service.asset).toMatchObject({ code: 'three', title: '反转' })
})

test('an uncertain write is repeated unchanged before the newer text', async () => {
  const { service, store, writes } = await openStore()
  service.saveSource.mockRejectedValueOnce(failure(0))
  store.code = 'two'
  expect(await store.save()).toBe(false)
  // Back at the stored text, yet dirty, because 'two' may still land. The next save first repeats
  // 'two' under its old request id, which settles the revision, and then writes 'one' over it.
  store.code = 'one'
  expect(store).toMatchObject({ dirty: true, failure: { action: 'save', text: 'HTTP 0' }, conflict: null })
  expect(await store.save()).toBe(true)
  expect(writes()).toEqual([writes()[0], writes()[0], expect.objectContaining({ code: 'one' })])
})

test.each([
  { status: 500, held: 'two', isSaved: true },
  { status: 409, held: 'two', isSaved: true },
  { status: 409, held: 'other', isSaved: false },
])(
  'after a $status, the service holding "$held" decides whether the write landed',
  async ({ status, held, isSaved }) => {
    const { service, store } = await openStore()
    service.saveSource.mockRejectedValueOnce(failure(status))
    // The service has moved on before the rejected write. If it holds 'two', recoverSource takes
    // that as its own write and the save counts as done; 'other' came from somebody else and
    // becomes the conflict.
    service.writeSource(held)
    store.code = 'two'
    expect(await store.save()).toBe(isSaved)
    expect(store).toMatchObject({ code: 'two', dirty: !isSaved, conflict: isSaved ? null : { code: held } })
  },
)

test('a refused source is not sent again once it was mended', async () => {
  const { service, store } = await openStore()
  const write = service.saveSource.getMockImplementation()!
  // A definite refusal has to clear the pending write. saveSource reuses a pending text as long as
  // there is one, so 'too long' would be sent again and again and 'short' would not get its turn.
  service.saveSource.mockImplementation(async (id, change) => {
    if (change.code === 'too long') throw failure(413)
    return write(id, change)
  })
  store.code = 'too long'
  expect(await store.save()).toBe(false)
  store.code = 'short'
  expect({ save: await store.save(), code: service.asset.code }).toEqual({ save: true, code: 'short' })
})

test.each([
  ['the next save', (): undefined => undefined],
  ['a poll', ({ store }: Opened) => store.sync()],
  // The browser engine had sent it twice.
  ['the same save', (): undefined => undefined, 409],
  [
    'a failed save of the code',
    async ({ service, store }: Opened) => {
      // The failed source write leads to recoverSource, whose snapshot also carries the settings,
      // so the unconfirmed title is settled there.
      service.saveSource.mockRejectedValueOnce(failure(503))
      store.code = 'two'
      await store.save()
    },
  ],
  [
    'the next page',
    ({ service, scope }: Opened) => {
      scope.stop()
      return openStore(service, 'unconfirmed')
    },
  ],
])('%s recognises a configuration that was saved without a response', async (_, meet, status = 0) => {
  const opened = await openStore(undefined, 'unconfirmed')
  const { service } = opened
  let { store } = opened
  // The settings arrive but the answer is lost, so sentConfig stays set. Whoever reads the service
  // next must recognise the title as the one sent, or revision 2 would look like a change made
  // elsewhere.
  service.patch.mockImplementationOnce(async (_, { title }) => {
    Object.assign(service.asset, { title, config_revision: 2 })
    throw failure(status)
  })
  store.title = '反'
  // After a 409 the save reads the service itself, finds its own title and ends as saved. With
  // status 0 it ends unconfirmed.
  expect(await store.save()).toBe(status === 409)
  store.title = '反转'
  // The case of the next page brings a new store; the others go on with the first one.
  store = (await meet(opened))?.store ?? store
  expect({ conflict: store.conflict, save: await store.save(), title: service.asset.title }).toEqual({
    conflict: null,
    save: true,
    title: '反转',
  })
})

test('a failed save is no longer told once nothing is left to save', async () => {
  const { service, store } = await openStore()
  service.saveSource.mockRejectedValueOnce(failure(413))
  store.code = 'typed'
  const saved = store.save()
  store.code = 'one'
  await saved
  // The refusal dropped the pending text and 'one' is what the service holds, so nothing is left
  // to save although the message still stands. The sync then takes it away.
  expect(store).toMatchObject({ dirty: false, failure: { action: 'save' } })
  await store.sync()
  expect(store).toMatchObject({ code: 'one', dirty: false, conflict: null, failure: null })
})

test('a write made elsewhere replaces a clean copy and conflicts with a changed one', async () => {
  const { service, store } = await openStore()
  service.writeSource('agent 1')
  await vi.advanceTimersByTimeAsync(2000)
  expect(store.code).toBe('agent 1')

  store.code = 'mine'
  service.writeSource('agent 2')
  await store.sync()
  expect(store).toMatchObject({ code: 'mine', conflict: { code: 'agent 2' } })
  // With a conflict and no pending source, savePass gives up before sending anything; rebase or
  // discard has to decide first.
  expect(await store.save()).toBe(false)
  store.rebase()
  expect(await store.save()).toBe(true)
  expect(service.asset.code).toBe('mine')

  store.title = '我的'
  // Now the title differs on both sides, so the save ends in a conflict. Where rebase kept the
  // user's version, discard takes the other one, together with revision 5 as the base for later
  // writes.
  Object.assign(service.asset, { title: '别处的', config_revision: 5 })
  expect(await store.save()).toBe(false)
  store.discard()
  expect(store).toMatchObject({ title: '别处的', dirty: false, failure: null, configRevision: 5 })
})

test('overwriting a newer version keeps what was changed there and not here', async () => {
  const { service, store } = await openStore(
    fakeAssetService('factor', { description: '旧', parameters: { backtest: { fee: 1, slippage: 1 }, window: 20 } }),
  )
  Object.assign(store, { code: 'mine', parameters: { backtest: { fee: 2, slippage: 1 }, window: 20 } })
  service.writeSource('theirs')
  // Parameters are joined value by value, also inside nested records. The fee changed on both
  // sides, from 1 to 2 here and to 3 there, so 2 stays; slippage 4 and window 30 changed only
  // there and are taken over.
  const changed = { title: '别处的', parameters: { backtest: { fee: 3, slippage: 4 }, window: 30 }, config_revision: 2 }
  Object.assign(service.asset, changed)
  await store.sync()
  store.rebase()
  expect(store).toMatchObject({
    code: 'mine',
    title: '别处的',
    description: '旧',
    parameters: { backtest: { fee: 2, slippage: 4 }, window: 30 },
  })
  expect(await store.save()).toBe(true)
})

// In each case, joined is what the store shows after meeting the other write, and overwritten what
// the service holds after rebase and save, left out where both agree. Code and settings are joined
// separately, but a conflict in the code also holds back the newer title until the user has
// decided.
test.each([
  {
    here: { title: '我的' },
    there: { code: 'theirs' },
    joined: { code: 'theirs', title: '我的', conflict: null },
  },
  {
    // On the way to "动量 二号".
    here: { title: '动量 ' },
    there: { code: 'theirs' },
    joined: { code: 'theirs', title: '动量 ', conflict: null },
    overwritten: { code: 'theirs', title: '动量' },
  },
  {
    here: { code: 'mine' },
    there: { title: '别处的' },
    joined: { code: 'mine', title: '别处的', conflict: null },
  },
  {
    here: { title: '我的' },
    there: { code: 'theirs', title: '别处的' },
    joined: { code: 'theirs', title: '我的', conflict: { title: '别处的' } },
    overwritten: { code: 'theirs', title: '我的' },
  },
  {
    here: { code: 'mine' },
    there: { code: 'theirs', title: '别处的' },
    joined: { code: 'mine', title: '动量', conflict: { code: 'theirs' } },
    overwritten: { code: 'mine', title: '别处的' },
  },
])('$here here and $there elsewhere give $joined', async ({ here, there, joined, overwritten }) => {
  const { service, store } = await openStore()
  // While the copy is held, a poll must not change what the user sees, not even where both sides
  // could be joined. The newer version shows up with the first poll after the release.
  const { release } = store.hold()
  Object.assign(store, here)
  Object.assign(service.asset, there, { source_revision: 5, config_revision: 5 })
  await vi.advanceTimersByTimeAsync(2000)
  expect(store).toMatchObject({ code: 'one', title: '动量', ...here, conflict: null })
  release()
  await vi.advanceTimersByTimeAsync(2000)
  expect(store).toMatchObject(joined)

  // Also called where there is no conflict, and there it must leave the joined content as it is.
  store.rebase()
  expect(await store.save()).toBe(true)
  expect(service.asset).toMatchObject(overwritten ?? { code: joined.code, title: joined.title })
})

test('code whose save had no response is sent again unchanged, although the settings were changed elsewhere', async () => {
  const { service, store, scope, writes } = await openStore(undefined, 'settings elsewhere')
  service.saveSource.mockRejectedValueOnce(failure(0))
  store.code = 'mine'
  // The newer settings alone are no reason for a conflict: the title was not changed here, and the
  // code is still waiting to be repeated.
  Object.assign(service.asset, { title: '别处的', config_revision: 2 })
  expect({ save: await store.save(), conflict: store.conflict }).toEqual({ save: false, conflict: null })
  scope.stop()

  const later = await openStore(service, 'settings elsewhere')
  expect(later.store).toMatchObject({ code: 'mine', title: '别处的', conflict: null })
  expect(await later.store.save()).toBe(true)
  // The comparison covers request id and base revision too. Both were kept with the draft, so the
  // next page repeats the same request instead of starting another.
  expect(writes()).toEqual([writes()[0], writes()[0]])
})

test('code that is saved while the settings are in conflict stays when they overwrite the newer ones', async () => {
  const { service, store } = await openStore()
  Object.assign(service.asset, { title: '别处的', config_revision: 2 })
  service.saveSource.mockRejectedValueOnce(failure(503))
  service.patch.mockRejectedValueOnce(failure(503))
  Object.assign(store, { code: 'mine', title: '我的' })
  await store.save()
  expect(store.conflict).toMatchObject({ title: '别处的' })
  // A conflict stops a pass unless a source write is pending. One is pending here, so 'mine' goes
  // out again and lands, and then the settings run into their queued 503.
  await store.save()
  expect(service.asset.code).toBe('mine')
  // The conflict was met while the service still held 'one'. That older code must not pass for a
  // newer version and replace 'mine'.
  store.rebase()
  expect({ code: store.code, save: await store.save(), asset: service.asset }).toMatchObject({
    code: 'mine',
    save: true,
    asset: { code: 'mine', title: '我的' },
  })
})

test('settings that the service returns in another order were not changed elsewhere', async () => {
  const { service, store } = await openStore(fakeAssetService('factor', { parameters: { window: 20, fee: 1 } }))
  store.title = '我的'
  service.writeSource('theirs')
  // The order of keys must not count. Taken as a change made elsewhere, it would clash with the
  // title changed here, and the newer code could not simply be joined.
  service.asset.parameters = { fee: 1, window: 20 }
  await store.sync()
  expect(store).toMatchObject({ code: 'theirs', title: '我的', conflict: null })
})

test('a repeated write that is answered with newer code does not overwrite that', async () => {
  const { service, store } = await openStore()
  service.saveSource.mockImplementationOnce(async (_, { code }) => {
    service.writeSource(code)
    service.writeSource('theirs')
    throw failure(504)
  })
  store.code = 'mine'
  await store.save()
  // The repeated write has base revision 1, so it can itself account for revision 2 at most.
  // saveSource therefore settles on 2 and not on the later revision of 'theirs'; otherwise 'mine,
  // too' would be accepted over code that the user has not seen.
  service.saveSource.mockImplementationOnce(async () => structuredClone(service.asset))
  store.code = 'mine, too'
  expect(await store.save()).toBe(false)
  expect(store).toMatchObject({ code: 'mine, too', conflict: { code: 'theirs' } })
  expect(service.asset.code).toBe('theirs')
})

test('discarded changes do not come back with a write that arrives later', async () => {
  const { service, store } = await openStore()
  const writes: (() => Promise<unknown>)[] = []
  for (const write of [service.saveSource, service.patch]) {
    const arrive = write.getMockImplementation()! as (...change: unknown[]) => Promise<typeof service.asset>
    write.mockImplementationOnce(async (...change: unknown[]) => {
      // The change is kept back and delivered after the discard. By then the discard must have
      // written the old content again, which moves the revision on, so that the late change has an
      // outdated base and is refused.
      writes.push(() => arrive(...change).catch(() => undefined))
      throw failure(504)
    })
    // The first round finds the list empty and changes the code, the second changes the title.
    Object.assign(store, writes.length === 0 ? { code: 'mine' } : { title: '我的' })
    await store.save()
    store.discard()
    await vi.advanceTimersByTimeAsync(100)
  }
  for (const arrive of writes) await arrive()
  expect(service.asset).toMatchObject({ code: 'one', title: '动量' })
})

test.each([
  [{ code: 'two' }, 1000],
  [{ title: '反转' }, 1000],
  // The document does not wait for that.
  [{ code: 'two' }, 3000],
  [{ title: '反转' }, 3000],
])("%o can be saved right after a discard's own write, which took %i ms", async (typed, delayMs) => {
  const { service, store } = await openStore()
  for (const write of [service.saveSource, service.patch]) {
    const arrive = write.getMockImplementation()! as (...change: unknown[]) => Promise<typeof service.asset>
    // The first write fails without landing. The second is the discard's own, which reaches the
    // service after the delay.
    write.mockRejectedValueOnce(failure(504)).mockImplementationOnce(async (...change: unknown[]) => {
      await new Promise((resolve) => setTimeout(resolve, delayMs))
      return arrive(...change)
    })
  }
  Object.assign(store, 'code' in typed ? { code: 'wrong' } : { title: '改错' })
  await store.save()
  store.discard()
  // The discard's write lands at about this moment and moves the revision on. What is typed next
  // has to be saved on the new revision, not on the one known when the user discarded.
  await vi.advanceTimersByTimeAsync(delayMs)
  Object.assign(store, typed)
  const saved = store.save()
  await vi.advanceTimersByTimeAsync(1000)
  expect({ isSaved: await saved, asset: service.asset }).toMatchObject({ isSaved: true, asset: typed })
})

test.each([
  { field: 'code', write: 'saveSource' },
  { field: 'title', write: 'patch' },
] as const)("a discarded $field that is typed again outlasts the discard's late write", async ({ field, write }) => {
  const { service, store } = await openStore()
  const arrive = service[write].getMockImplementation()! as (...change: unknown[]) => Promise<typeof service.asset>
  // The discard's write needs 6000 ms, while the same text is typed and saved again after 3000.
  // That save has to move the revision on even though the text equals the discarded one, or the
  // late write would put the old content over it.
  service[write].mockRejectedValueOnce(failure(504)).mockImplementationOnce(async (...change: unknown[]) => {
    await new Promise((resolve) => setTimeout(resolve, 6000))
    return arrive(...change)
  })
  store[field] = 'typed'
  await store.save()
  store.discard()
  await vi.advanceTimersByTimeAsync(3000)
  store[field] = 'typed'
  expect(await store.save()).toBe(true)
  await vi.advanceTimersByTimeAsync(10_000)
  expect({ shown: store[field], stored: service.asset[field] }).toEqual({ shown: 'typed', stored: 'typed' })
})

test('discarded code that arrives late is taken back also while its user types a name', async () => {
  const { service, store } = await openStore()
  const before = service.asset.code
  const arrive = service.saveSource.getMockImplementation()! as (...change: unknown[]) => Promise<typeof service.asset>
  service.saveSource
    .mockImplementationOnce(async (...change: unknown[]) => {
      // Reported as failed, the code still lands after 4000 ms, before the discard's own write at
      // 6000. That write is based on the revision before, so it comes too late to undo anything,
      // and the store has to take the code back once more.
      setTimeout(() => void arrive(...change), 4000)
      throw failure(504)
    })
    .mockImplementationOnce(async (...change: unknown[]) => {
      await new Promise((resolve) => setTimeout(resolve, 6000))
      return arrive(...change)
    })
  store.code = 'discarded'
  await store.save()
  store.discard()
  await vi.advanceTimersByTimeAsync(3000)
  store.title = 'name'
  void store.save()
  await vi.advanceTimersByTimeAsync(30_000)
  expect({ shown: store.code, stored: service.asset.code }).toEqual({ shown: before, stored: before })
})

test('while an edit is being checked, the service is asked every second', async () => {
  const { service, store } = await openStore(fakeAssetService('factor', { validation: { status: 'pending' } }))
  await vi.advanceTimersByTimeAsync(900)
  expect(service.get).not.toHaveBeenCalled()
  service.asset.validation = { status: 'valid' }
  await vi.advanceTimersByTimeAsync(100)
  expect(store.asset?.validation?.status).toBe('valid')
  // With the check finished, polls are two seconds apart again. The last one ran at 1000 ms, so
  // another 1900 ms bring none.
  await vi.advanceTimersByTimeAsync(1900)
  expect(service.get).toHaveBeenCalledTimes(1)
})

test('a response without revisions is neither a save nor a newer document', async () => {
  const { service, store } = await openStore()
  const empty = {} as typeof service.asset
  service.getSource.mockResolvedValueOnce(empty)
  await store.sync()
  expect(store).toMatchObject({ title: '动量', sourceRevision: 1 })

  // An answer without a revision proves nothing. 'two' has to stay unsaved, so that the second
  // save sends it again.
  service.saveSource.mockResolvedValueOnce(empty)
  store.code = 'two'
  expect(await store.save()).toBe(false)
  expect(await store.save()).toBe(true)
  expect(service.asset.code).toBe('two')
})

test('late responses change nothing', async () => {
  const { service, store, id } = await openStore()
  const before = structuredClone(service.asset)
  // This answer describes the document before the save but arrives after it. Taking it over would
  // bring back the old code and revision 1.
  service.getSource.mockImplementationOnce(() => new Promise((resolve) => setTimeout(resolve, 100, before)))
  void store.sync()
  store.code = 'two'
  await store.save()
  await vi.advanceTimersByTimeAsync(100)
  expect(store).toMatchObject({ code: 'two', sourceRevision: 2 })

  service.saveSource.mockImplementationOnce(() => new Promise((resolve) => setTimeout(resolve, 100, before)))
  store.code = 'three'
  const saved = store.save()
  // The answer for a1 comes when the store already shows a2, so that save is not confirmed and the
  // new copy stays untouched. The service hands out the same asset for both ids, hence 'two' at
  // revision 2.
  id.value = 'a2'
  await vi.advanceTimersByTimeAsync(100)
  expect(await saved).toBe(false)
  expect(store).toMatchObject({ code: 'two', saving: false, dirty: false, sourceRevision: 2 })
})

test('polls read only the small record, and end with the store', async () => {
  const { service, scope } = await openStore()
  await vi.advanceTimersByTimeAsync(4000)
  scope.stop()
  await vi.advanceTimersByTimeAsync(10_000)
  // Two polls fall into the first 4000 ms and none into the ten seconds after the scope stopped.
  // The source itself was read once, on opening.
  expect(service.get).toHaveBeenCalledTimes(2)
  expect(service.getSource).toHaveBeenCalledTimes(1)
})

test.each([
  { meanwhile: 'nothing', expected: { code: 'typed', title: '改名', dirty: true, conflict: null } },
  { meanwhile: 'a write elsewhere', expected: { code: 'typed', dirty: true, conflict: { code: 'theirs' } } },
  { meanwhile: 'the own write landed', expected: { code: 'typed', title: '改名', dirty: true, conflict: null } },
  { meanwhile: 'the user gave it up', expected: { code: 'one', title: '动量', dirty: false } },
])('a draft outlives its page; meanwhile: $meanwhile', async ({ meanwhile, expected }) => {
  const { service, store, scope } = await openStore(undefined, meanwhile)
  // The request hangs for good, so whether the write landed is decided further down by what is put
  // into the service.
  service.saveSource.mockReturnValueOnce(new Promise(() => {}))
  Object.assign(store, { code: 'sent', title: '改名' })
  if (meanwhile === 'the own write landed') void store.save()
  store.code = 'typed'
  if (meanwhile === 'the user gave it up') store.discard()
  scope.stop()

  if (meanwhile === 'a write elsewhere') service.writeSource('theirs')
  // The draft carries 'sent' as its pending write. Finding that code in the service, the next page
  // takes it as the new baseline, and 'typed' remains as an ordinary change without a conflict.
  if (meanwhile === 'the own write landed') service.writeSource('sent')
  const later = await openStore(service, meanwhile)
  // No longer than this does it wait for the write that hangs.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(later.store).toMatchObject(expected)
})

test('a failed save shows that the document was deleted elsewhere', async () => {
  const { service, store } = await openStore()
  // From here on these requests all fail, so recoverSource gets no snapshot to compare with. The
  // typed text has to stay, with the asset marked as deleted.
  for (const read of [service.get, service.getSource, service.saveSource]) read.mockRejectedValue(failure(404))
  store.code = 'typed'
  await store.save()
  await vi.advanceTimersByTimeAsync(6000)
  expect(store).toMatchObject({ code: 'typed', dirty: true, asset: { deleted_at: expect.any(String) } })
})

test('a draft whose document was deleted elsewhere can still be read on the next page, until the user gives it up', async () => {
  const { service, store, scope } = await openStore(undefined, 'deleted elsewhere')
  Object.assign(store, { code: 'typed', title: '改名' })
  scope.stop()
  service.getSource.mockRejectedValue(failure(404))
  service.get.mockRejectedValue(failure(404))

  const later = await openStore(service, 'deleted elsewhere')
  // openDeleted rebuilds the asset from the kept baseline, hence 动量 there, and lays the kept
  // changes over it, hence 改名 in the copy.
  expect(later.store).toMatchObject({
    code: 'typed',
    title: '改名',
    dirty: true,
    failure: null,
    asset: { title: '动量', deleted_at: expect.any(String) },
  })
  // Giving up also drops the kept draft, so the third page has neither a document nor a draft and
  // can just report the failed load.
  later.store.discard()
  later.scope.stop()
  const last = await openStore(service, 'deleted elsewhere')
  expect(last.store).toMatchObject({ asset: null, code: '', failure: { action: 'load' } })
})

test('a document that is deleted elsewhere while it is open says so, until the service has it again', async () => {
  const { service, store } = await openStore()
  store.code = 'typed'
  service.get.mockRejectedValueOnce(failure(404))
  await vi.advanceTimersByTimeAsync(2000)
  expect(store).toMatchObject({ code: 'typed', dirty: true, asset: { deleted_at: expect.any(String) } })
  // One read was set to fail. The following polls find the document again, and the mark has to go.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(store.asset?.deleted_at).toBeFalsy()
})

test.each([
  { save: 'succeeds', told: [], expected: { code: 'typed', title: '改名', dirty: false } },
  {
    save: 'fails',
    told: [['改名：保存未确认，草稿已保留，重新打开即可继续。']],
    expected: { code: 'typed', title: '改名', dirty: true, conflict: null },
  },
])('a save goes on when its document closes, and it $save', async ({ save, told, expected }) => {
  const notices = vi.spyOn(toast, 'error').mockReturnValue()
  const { service, store, scope } = await openStore(undefined, `closed: ${save}`)
  const write = service.saveSource.getMockImplementation()!
  service.saveSource.mockImplementationOnce(async (id, change) => {
    await new Promise((resolve) => setTimeout(resolve, 3000))
    return save === 'fails' ? Promise.reject(failure(503)) : write(id, change)
  })
  Object.assign(store, { code: 'typed', title: '改名' })
  void store.save()
  store.code = 'typed on'
  // The write under way carries 'typed', so 'typed on' is not covered by it. Once the code is set
  // back it is, and the new title counts as well, because the settings follow the source in the
  // same pass.
  expect(store.isSavingAll()).toBe(false)
  store.code = 'typed'
  expect(store.isSavingAll()).toBe(true)
  scope.stop()

  const later = await openStore(service, `closed: ${save}`)
  // The next page holds back its own loading until the earlier save has ended; what it read now
  // would soon be out of date.
  expect(later.store).toMatchObject({ loading: true, asset: null })
  await vi.advanceTimersByTimeAsync(3000)
  expect(later.store).toMatchObject(expected)
  expect(notices.mock.calls).toEqual(told)
})

test('a save that hangs sends nothing more once its document is open again', async () => {
  const { service, store, scope } = await openStore(undefined, 'open again')
  const write = service.saveSource.getMockImplementation()!
  // The code lands at once, but the answer comes after 15 seconds, longer than the next page
  // waits.
  service.saveSource.mockImplementationOnce(async (id, change) => {
    const saved = await write(id, change)
    await new Promise((resolve) => setTimeout(resolve, 15_000))
    return saved
  })
  Object.assign(store, { code: 'typed', parameters: { fee: 9 } })
  void store.save()
  scope.stop()

  const later = await openStore(service, 'open again')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(later.store).toMatchObject({ code: 'typed', parameters: { fee: 9 } })
  later.store.parameters = {}
  // The clock now passes the 15 seconds. The first page's save gets its answer and would go on to
  // the settings; fee 9 must not be sent any more, so the configuration stays at revision 1.
  await vi.advanceTimersByTimeAsync(10_000)
  expect({ shown: later.store.parameters, configRevision: service.asset.config_revision }).toEqual({
    shown: {},
    configRevision: 1,
  })
})

test.each([
  { failure: 'came just before', told: 1 },
  { failure: 'comes after the deletion of the document', told: 0 },
])(
  'whoever has left a document hears $told times of a failed save that $failure',
  async ({ failure: moment, told }) => {
    const notices = vi.spyOn(toast, 'error').mockReturnValue()
    const { service, store, scope } = await openStore(undefined, moment)
    service.saveSource.mockRejectedValueOnce(failure(404))
    store.code = 'typed'
    const saved = store.save()
    // Waiting here means the failure is known before the document closes. In the other case the
    // request is still open when the scope stops.
    if (told > 0) await saved
    scope.stop()
    // Once the text is forgotten there is nothing left to lose, so the failure that arrives next
    // is not told.
    if (told === 0) forgetText('factor:a1')
    await vi.advanceTimersByTimeAsync(0)
    expect(notices).toHaveBeenCalledTimes(told)
  },
)

test.each([
  ['on its way', { code: 'one', title: '动量' }],
  ['done', { code: 'one', title: '动量' }],
  ['followed by a save elsewhere', { code: 'theirs', title: '动量' }],
])(
  'discarded changes leave the service when their save is %s, although the document closes',
  async (save, expected) => {
    const opened = await openStore(undefined, `discarded: ${save}`)
    const { service, store, scope } = opened
    const write = service.saveSource.getMockImplementation()!
    service.saveSource.mockImplementationOnce(async (id, change) => {
      await new Promise((resolve) => setTimeout(resolve, 3000))
      return write(id, change)
    })
    const { discard } = store.hold()
    Object.assign(store, { code: 'wrong', title: '改错' })
    void store.save()
    // In this case the wrong code is already stored when the user discards; in the others its
    // write is still on its way.
    if (save === 'done') await vi.advanceTimersByTimeAsync(3000)
    discard()
    scope.stop()
    // The other write slips in right before the next read of the source. 'theirs' is not among the
    // codes sent from here, so restoring leaves it alone.
    if (save === 'followed by a save elsewhere')
      service.getSource.mockImplementationOnce(async () => {
        service.writeSource('theirs')
        return structuredClone(service.asset)
      })

    const later = await openStore(service, `discarded: ${save}`)
    await vi.advanceTimersByTimeAsync(4000)
    expect(service.asset).toMatchObject(expected)
    expect(later.store).toMatchObject({ ...expected, dirty: false, conflict: null })
  },
)

test('a question that outlasts its document discards nothing of the next one', async () => {
  const { service, store, id } = await openStore()
  store.code = 'typed'
  const { discard, release } = store.hold()
  // Holds can overlap: releasing the second must not end the first.
  store.hold().release()
  expect(store.held).toBe(true)
  service.writeSource('another')
  id.value = 'a2'
  await vi.advanceTimersByTimeAsync(0)
  // Both functions belong to the hold taken on a1. Called after the switch to a2, they must
  // neither restore old code there nor leave it held.
  discard()
  release()
  await vi.advanceTimersByTimeAsync(5000)
  expect({ shown: store.code, stored: service.asset.code, held: store.held }).toEqual({
    shown: 'another',
    stored: 'another',
    held: false,
  })
})

test('a discarded text does not come back when its failed save has landed all the same', async () => {
  const { service, store } = await openStore()
  const write = service.saveSource.getMockImplementation()!
  service.saveSource.mockImplementationOnce(async (id, change) => {
    await write(id, change)
    throw failure(504)
  })
  // The read that would show the landed write fails too, so the store still takes 'wrong' for
  // unsaved. The discard has to look at the service again and write 'one' back.
  service.getSource.mockRejectedValueOnce(failure(504))
  store.code = 'wrong'
  await store.save()
  expect(store).toMatchObject({ dirty: true, failure: { action: 'save' } })
  store.discard()
  await vi.advanceTimersByTimeAsync(5000)
  expect({ shown: store.code, stored: service.asset.code }).toEqual({ shown: 'one', stored: 'one' })
})

test('a name that is not valid yet holds back only the configuration, and blanks around one nothing', async () => {
  const { service, store } = await openStore()
  Object.assign(store, { code: 'two', title: 'a/' })
  // The source went through, but the settings are still behind, so the result is false.
  // saveUntilClean stops there instead of trying again, because canSaveConfig refuses the title.
  expect(await store.save()).toBe(false)
  expect(service.asset).toMatchObject({ code: 'two', title: '动量' })
  // Blanks are trimmed for the service and kept in the store, so that saving does not change the
  // text under the user's cursor. The difference does not count as unsaved.
  store.title = ' 反转 '
  expect({ save: await store.save(), assetTitle: service.asset.title, storeTitle: store.title }).toEqual({
    save: true,
    assetTitle: '反转',
    storeTitle: ' 反转 ',
  })
})
