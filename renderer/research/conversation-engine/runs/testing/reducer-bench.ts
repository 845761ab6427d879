/*
 * Measures how fast the reducer folds a long stream of events. The events are produced up front by
 * an endless generator, so building them is not part of the timed work. Each timed pass then
 * starts from a fresh record and applies the same events.
 */
import { bestOf } from '@/renderer/utils/testing/timing'
import { normalizeRun } from '../normalize-run'
import { applyRunEvent } from '../reducer/apply-run-event'

type RunEvent = Parameters<typeof applyRunEvent>[1]

const WORDS = 30

export function reduceEvents(count: number): number {
  const source = agentEvents()
  const events = Array.from({ length: count }, (_, index) => {
    // Events lie 40 ms apart, and seq counts from 1 without gaps.
    const at = new Date(1_750_000_000_000 + index * 40).toISOString()
    return { ...source.next().value, seq: index + 1, at } as RunEvent
  })
  return bestOf(7, () => {
    const run = events.reduce((record, event) => applyRunEvent(record, event), normalizeRun({ id: 'run' }))
    // The last event has seq equal to count, so any other value means that it was not applied.
    if (run.last_seq !== count) throw new Error('Events were lost')
  })
}

/** Thinking, text and tool calls, mixed as an agent mixes them. */
function* agentEvents(): Generator<object, never> {
  // One round gives 67 events: 30 thinking deltas, 30 text deltas and 7 others. Each round has its
  // own message and call ids, so the timeline keeps growing.
  for (let round = 0; ; round++) {
    const message_id = `m${round}`
    const tool_call_id = `c${round}`
    yield { type: 'assistant_message_start' }
    for (let at = 0; at < WORDS; at++) yield { type: 'thinking_delta', message_id, content_index: 0, delta: '先看趋势' }
    for (let at = 0; at < WORDS; at++) yield { type: 'text_delta', message_id, content_index: 1, delta: '近三个月' }
    const text = { kind: 'text', content_index: 1, content: '近三个月'.repeat(WORDS) }
    const thinking = { kind: 'thinking', content_index: 0, content: '先看趋势'.repeat(WORDS) }
    yield { type: 'assistant_message_end', message_id, blocks: [thinking, text] }
    yield { type: 'usage', usage: { input: 900, output: 120, cacheRead: 4000, cacheWrite: 0 } }
    yield { type: 'session_stats', phase: 'update', stats: {} }
    yield { type: 'tool_start', tool_call_id, name: 'bash', detail: { kind: 'command', command: 'python trend.py' } }
    yield { type: 'tool_update', tool_call_id, name: 'bash', detail: { kind: 'command', output: '42' } }
    yield { type: 'tool_end', tool_call_id, name: 'bash', content: '42', duration_ms: 80 }
  }
}
