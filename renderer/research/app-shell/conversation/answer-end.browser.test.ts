/*
 * Renders the component once, leads it through a series of run statuses and notes the text of its
 * status region after each change. The order of the steps matters, because what is said depends on
 * what was shown before.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { normalizeRun } from '@/renderer/research/conversation-engine/runs/normalize-run'
import AnswerEnd from './AnswerEnd.vue'

const turns = (statuses: Record<string, string>) => ({
  entries: Object.entries(statuses).map(([id, status]) => ({
    kind: 'metric' as const,
    run: normalizeRun({ id, status }),
  })),
})

test('the end of an answer is said once, and never of one that was read with its conversation', async () => {
  const { rerender } = render(AnswerEnd, { props: turns({ a: 'completed', b: 'running' }) })
  const said = []
  const steps: Record<string, string>[] = [
    { a: 'completed', b: 'completed' },
    { a: 'completed', b: 'completed', c: 'running' },
    // The next answer may begin before the response that ends this one.
    { a: 'completed', b: 'completed', c: 'running', d: 'queued' },
    // The queue's next message begins at once.
    { a: 'completed', b: 'completed', c: 'completed', d: 'running' },
    { a: 'completed', b: 'completed', c: 'completed', d: 'cancelled' },
    { other: 'running' },
    { a: 'completed' },
  ]
  for (const statuses of steps) {
    await rerender(turns(statuses))
    said.push(page.getByRole('status').element().textContent.trim())
  }
  // At first "a" is already completed and goes unmentioned, then "b" is seen to end and is
  // announced. A cancelled run counts as an end too. In the last step "a" comes back completed
  // after another conversation, so its end was not witnessed and the region stays empty.
  expect(said).toEqual(['回答已结束', '', '', '回答已结束', '回答已结束', '', ''])
})
