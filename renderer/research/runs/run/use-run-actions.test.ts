/*
 * Checks where a failed stop is reported. One analysis is stopped three times, with responses
 * settled by hand: while it runs, after it has ended, and after the owning scope is gone. The
 * failure should show in the panel, nowhere, and in a toast, in that order.
 */
import { expect, it, vi } from 'vitest'
import { effectScope, ref, shallowRef } from 'vue'
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import type { FactorAnalysis } from '@/renderer/research/foundation/records/runs'
import { toast } from '@/renderer/ui/overlays/toast'
import { pendingCalls, settle } from '../testing/helpers'
import { useRunActions } from './use-run-actions'

it('says that a stop has failed only while the run goes on, also after its panel was left', async () => {
  const cancels = pendingCalls<FactorAnalysis>()
  vi.spyOn(factorsApi, 'cancel').mockImplementation(cancels.request)
  const run = shallowRef<FactorAnalysis>({ id: 'r', status: 'running', title: '动量' })
  const notify = vi.spyOn(toast, 'error')
  const scope = effectScope()
  const { cancelSelectedRun, actionError } = scope.run(() =>
    useRunActions(
      { kind: 'factor', selectedRunId: 'r', active: true },
      { run, loading: ref(false), merge() {} },
      ref(null),
    ),
  )!
  void cancelSelectedRun()
  await cancels.calls[0].reject(new Error('网络异常'))
  expect(actionError.value).toBe('网络异常')

  // Accepted only because the first stop, once settled, has cleared the cancelling flag.
  void cancelSelectedRun()
  run.value = { id: 'r', status: 'cancelled', title: '动量' }
  // Lets the status watcher run before the rejection arrives.
  await settle()
  await cancels.calls[1].reject(new Error('网络异常'))
  expect(actionError.value).toBe('')
  expect(notify).not.toHaveBeenCalled()

  void cancelSelectedRun()
  scope.stop()
  await cancels.calls[2].reject(new Error('网络异常'))
  // The toast has to name the run, since its panel is gone.
  expect(notify.mock.calls).toEqual([['取消分析“动量”：网络异常', undefined]])
})
