/*
 * Renders the timeline component in a browser with a run that normalizeRun fills out from a
 * partial record, then checks the notice shown for a skipped compaction. The text is found through
 * its status role, so losing that role fails the test as well.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-vue'
import { normalizeRun } from '@/renderer/research/conversation-engine/runs/normalize-run'
import ConversationTimeline from './ConversationTimeline.vue'

test('a compaction that was not needed says so', async () => {
  const run = normalizeRun({
    id: 'r1',
    status: 'completed',
    command: 'compact',
    command_outcome: 'skipped',
    notice_code: 'context_too_short',
  })
  const screen = await render(ConversationTimeline, {
    props: {
      run,
      steering: [],
      researchActivities: [],
      retryAvailable: false,
      retrying: false,
      forkDisabled: false,
      onFork: () => {},
      onFeedback: () => {},
      onRetry: () => {},
      onLoadProcess: () => {},
    },
  })
  await expect.element(screen.getByRole('status')).toHaveTextContent('当前上下文较短，无需压缩。')
})
