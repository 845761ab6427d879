/*
 * Measures in a real browser that a fast stream of run changes does not cause a row update for
 * each change. The session is replaced by a small reactive object, useShownEntries watches it
 * inside an effect scope, and a spy counts how often the resulting list changes.
 */
import { expect, test, vi } from 'vitest'
import { effectScope, nextTick, shallowReactive, watch } from 'vue'
import { normalizeRun } from '@/renderer/research/conversation-engine/runs/normalize-run'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import { useShownEntries } from './use-shown-entries'

test("a run's row updates at most once per frame", async () => {
  // A new map each time, because the watcher compares the identity of runs.
  const runAt = (last_seq: number) => new Map([['r1', normalizeRun({ id: 'r1', status: 'running', last_seq })]])
  const conversation = shallowReactive({
    messages: [],
    runs: runAt(0),
    // Derived from runs on each read, so the frame callback sees the newest map, not the one that
    // scheduled it.
    get entries() {
      return [...this.runs.values()].map((run) => ({ kind: 'metric' as const, run }))
    },
  }) as unknown as ConversationSession & { runs: ReturnType<typeof runAt> }
  // Owns the watchers and the dispose hook, so stop() ends them together.
  const scope = effectScope()
  const changes = vi.fn()
  const entries = scope.run(() => useShownEntries(conversation, () => []))!
  scope.run(() => watch(entries, changes))

  await new Promise(requestAnimationFrame)
  const started = performance.now()
  for (let seq = 1; seq <= 5000; seq++) {
    conversation.runs = runAt(seq)
    // Lets the watchers run after each change. Without it, Vue would merge all 5000 changes into
    // one call and the frame limit would go untested.
    await nextTick()
  }
  // Counts 16 ms as a frame: a loop of 160 ms allows 10 + 2 changes.
  const frames = (performance.now() - started) / 16
  // Requested after any pending update, so that update runs first; the tick then lets the spy's
  // watcher run.
  await new Promise(requestAnimationFrame)
  await nextTick()
  expect(entries.value[0]).toMatchObject({ run: { last_seq: 5000 } })
  expect(changes.mock.calls.length).toBeLessThanOrEqual(frames + 2)
  scope.stop()
})
