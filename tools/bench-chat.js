/*
 * Measures how fast the page's reducer folds the events of one agent run into its record, and
 * whether the cost grows evenly with their number. A generator repeats one round of thinking, text
 * and a tool call without end; createEvents cuts it to size and numbers it, and a reduce carries
 * the record from event to event.
 */
import { best, loadPageModule } from './bench.js'

const RUNS = 'renderer/research/conversation-engine/runs'
const SIZES = [5000, 20_000]
const ROUNDS = 7
const WORDS = 30

const { applyRunEvent } = await loadPageModule(`${RUNS}/reducer/apply-run-event.ts`)
const { normalizeRun } = await loadPageModule(`${RUNS}/normalize-run.ts`)

console.log(`Events of one agent run folded into its record, best of ${ROUNDS} rounds`)
const costs = SIZES.map((size) => {
  const events = createEvents(size)
  const ms = best(ROUNDS, () => {
    const run = events.reduce((record, event) => applyRunEvent(record, event), normalizeRun({ id: 'run' }))
    // Sequence numbers run from 1 to size, so a record that took the last event has last_seq equal
    // to size.
    if (run.last_seq !== size) throw new Error('Events were lost')
  })
  console.log(`  ${size} events in ${ms.toFixed(1)} ms, ${Math.round((size / ms) * 1000)} events a second`)
  return ms
})
// 20,000 / 5000 is 4, so a cost ratio near 4 means a steady cost per event, and one near 16 a cost
// that grows with the square.
console.log(`  ${SIZES[1] / SIZES[0]} times the events cost ${(costs[1] / costs[0]).toFixed(1)} times as much`)

/** Thinking, words and tool calls as an agent mixes them. */
function createEvents(size) {
  const events = []
  for (const event of research()) {
    const seq = events.length + 1
    events.push({ ...event, seq, at: new Date(1_750_000_000_000 + seq * 40).toISOString() })
    if (seq === size) return events
  }
}

/**
 * One round is 67 events: a start, 30 thinking and 30 text deltas, then six that close the message
 * and report usage and the tool call. 5000 events are 74 full rounds and 42 events of the next.
 */
function* research() {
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
