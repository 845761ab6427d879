/*
 * Tests createRestore with a real editor store and action state over a fake service and spied
 * restore endpoints. openDocument loads the store before it builds the restore, so the revisions
 * to expect are known. The tests then vary the response or the moment at which the document
 * closes, and check the shown error, the pending restore and the editor's text.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import type { ResearchRun } from '@/renderer/research/foundation/records/runs'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { toast } from '@/renderer/ui/overlays/toast'
import { useAssetEditor } from '../store/use-asset-editor'
import { failure, fakeAssetService } from '../testing/fake-assets'
import { useActionState } from './action-state'
import { createRestore } from './restore'

afterEach(() => vi.restoreAllMocks())

async function openDocument(run: ResearchRun = {}) {
  stubPage()
  const service = fakeAssetService('factor')
  const send = vi
    .spyOn(factorsApi, 'restoreAnalysis')
    .mockResolvedValue({ factor: { ...service.asset, code: 'old', source_revision: 2 } })
  const sendVersion = vi.spyOn(factorsApi, 'restoreVersion')
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const { store, state } = scope.run(() => ({
    store: useAssetEditor('factor', () => 'a1'),
    state: useActionState('factor', () => ''),
  }))!
  await store.load()
  const restore = createRestore({
    content: { kind: 'factor', assetId: 'a1', store },
    state,
    // The overrides come last, so a test can spoil one field of a run that could otherwise be
    // restored.
    selectedRun: () => ({ id: 'r1', factor_id: 'a1', status: 'succeeded', code: 'old', params: {}, ...run }),
    saveDocument: store.save,
    onRestored: vi.fn(),
  })
  return { service, send, sendVersion, store, state, restore, scope }
}

test('an uncertain restore admits only the same request, and an unsaved name survives it', async () => {
  const { send, store, state, restore } = await openDocument()
  store.title = '改名'
  // A 503 leaves open whether the service carried out the restore, so it stays pending.
  send.mockRejectedValueOnce(failure(503))
  await restore('run', 'r1')
  expect(state.error).toBe('HTTP 503 上次恢复结果尚未确认，请重试同一快照。')
  // Another target is tried while the run's restore is pending; the error shown above asks for the
  // same snapshot again.
  await restore('version', 'v1')
  await restore('run', 'r1')
  // Comparing with the first call twice checks both the count of two and that the repeat carried
  // equal arguments, expected revisions included.
  expect(send.mock.calls).toEqual([send.mock.calls[0], send.mock.calls[0]])
  // The code comes from the restored run while the typed name remains, which is why the document
  // is still dirty.
  expect({ code: store.code, title: store.title, dirty: store.dirty, pendingRestore: state.pendingRestore }).toEqual({
    code: 'old',
    title: '改名',
    dirty: true,
    pendingRestore: null,
  })
})

test.each(['run', 'version'] as const)(
  'a restored %s that a poll shows before the response is done',
  async (target) => {
    const { service, send, sendVersion, store, state, restore } = await openDocument()
    // Changes the source on the service and syncs the store before the response arrives, so the
    // editor already shows the restored text. The restore must then end normally and not take its
    // own result for a foreign change.
    const land = async () => {
      service.writeSource('old')
      await store.sync()
      return { factor: service.asset }
    }
    send.mockImplementation(land)
    sendVersion.mockImplementation(async () => (await land()).factor)
    await restore(target, 'r1')
    expect({ error: state.error, pendingRestore: state.pendingRestore, code: store.code }).toEqual({
      error: '',
      pendingRestore: null,
      code: 'old',
    })
  },
)

test('a version is restored although the document closes while its text is still being saved', async () => {
  const { service, sendVersion, store, restore, scope } = await openDocument()
  sendVersion.mockResolvedValue(service.asset)
  store.code = 'typed'
  const restored = restore('version', 'v1')
  // The document closes right after the restore was started, while the typed text is still on its
  // way to the service.
  scope.stop()
  await restored
  // The expected revision of 2 is the one after saving "typed", so the restore has waited for that
  // save and used its result.
  expect(sendVersion.mock.calls).toMatchObject([['a1', 'v1', { expected_source_revision: 2 }]])
})

test('a restore without a response is not called failed once its document has closed', async () => {
  const told = vi.spyOn(toast, 'warning').mockReturnValue()
  const { send, restore, scope } = await openDocument()
  send.mockRejectedValueOnce(failure(503))
  const restored = restore('run', 'r1')
  scope.stop()
  await restored
  // With the document closed the outcome is told in a toast, and the wording asks the user to
  // check whether the restore took effect.
  expect(told).toHaveBeenCalledExactlyOnceWith('恢复：未收到确认，请核对是否生效。', undefined)
})

test('a 409 ends the restore and brings the newer source', async () => {
  const { service, send, store, state, restore } = await openDocument()
  // Moves the service ahead of the store, which still holds the older source when it asks for the
  // restore.
  service.writeSource('newer')
  send.mockRejectedValueOnce(failure(409))
  await restore('run', 'r1')
  // Unlike a 503, a 409 is a definite refusal, so nothing stays pending and the store takes over
  // the newer source.
  expect({ error: state.error, pendingRestore: state.pendingRestore, code: store.code }).toEqual({
    error: 'HTTP 409',
    pendingRestore: null,
    code: 'newer',
  })
})

// Each row breaks one condition: a run of another factor, one that has not succeeded, one with
// blank code, and one with a market of "future".
test.each<ResearchRun>([{ factor_id: 'a2' }, { status: 'running' }, { code: ' ' }, { market: 'future' }])(
  'a run with %o is refused before any request',
  async (run) => {
    const { send, state, restore } = await openDocument(run)
    await restore('run', 'r1')
    expect({ error: state.error, calls: send.mock.calls }).toEqual({
      error: '所选运行快照尚未完整加载，或不属于当前资产。',
      calls: [],
    })
  },
)
