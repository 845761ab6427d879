/*
 * Renders the action block in a real browser, clicks it and compares the result with the tool
 * detail passed in. Both open callbacks share one spy, so its last call shows what was opened,
 * whichever callback ran.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-vue'
import type { TimelineBlock, ToolDetail } from '@/renderer/research/foundation/records/conversation-run'
import ConversationActionBlock from './ConversationActionBlock.vue'

async function show(detail: ToolDetail) {
  const block: TimelineBlock = {
    id: 'b',
    kind: 'tool',
    name: 'read',
    seq: 1,
    status: 'completed',
    content: '',
    duration_ms: 1234,
    detail,
  }
  const opened = vi.fn()
  const props = { block, runId: 'r1', onOpenFile: opened, onOpenToolPreview: opened }
  const { container } = await render(ConversationActionBlock, { props })
  return { container, opened }
}

const SKILL = '/opt/yune/skills/data/SKILL.md'

// A workspace path arrives relative to the workspace root, and a skill file arrives as a preview
// whose id joins run and block into "r1:b". The undefined rows expect no call at all, since an
// unused spy has no last call.
test.each([
  ['/home/yune/workspace/a/b.py', 'a/b.py'],
  [SKILL, { id: 'r1:b', path: SKILL, content: 'text', status: 'completed', truncated: false }],
  ['/opt/yune/skills/../secret', undefined],
  ['a/../../b', undefined],
  ['/tmp/x', undefined],
])('the file button of %s opens %j, and not the step', async (path, expected) => {
  const { container, opened } = await show({ kind: 'file', path, output: 'text' })
  container.querySelector('button')?.click()
  expect(opened.mock.lastCall?.[0]).toEqual(expected)
  // The button must not toggle the step around it.
  expect(container.querySelector('details')!.open).toBe(false)
})

test('a question step shows what the user chose', async () => {
  const questions = [
    { id: 'q1', question: '区间？', options: [{ id: 'a', label: '近一年' }] },
    { id: 'q2', question: '止损？' },
  ]
  // "gone" matches no option, so its id appears in place of a label.
  const answers = { q1: { selected_option_ids: ['a', 'gone'], custom_text: '含今年' }, q2: { skipped: true } }
  const { container } = await show({ kind: 'user_input', questions, answers })
  container.querySelector('summary')!.click()
  await expect
    .poll(() => container.textContent)
    .toMatch(/已完成 · 1\.23 秒.*区间？ 近一年、gone、含今年.*止损？ 已跳过/)
})
