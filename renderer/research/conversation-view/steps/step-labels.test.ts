/*
 * Checks the one-line summary of a group of steps, live and finished, including its icon and
 * title. Small builders fill in a completed tool block, so each case states only what matters to
 * it. Without a translator the expected texts are the simplified Chinese ones.
 */
import { expect, test } from 'vitest'
import type { TimelineBlock } from '@/renderer/research/foundation/records/conversation-run'
import { summarizeActionGroup } from './step-labels'

const block = (part: Partial<TimelineBlock>): TimelineBlock => ({
  id: 'b',
  kind: 'tool',
  seq: 1,
  content: '',
  status: 'completed',
  duration_ms: null,
  ...part,
})
const read = block({ name: 'read', detail: { kind: 'file', path: 'a/load.py' } })
/**
 * The spaces around the command prove that it is trimmed before it reaches the text and the title.
 */
const bash = (status: TimelineBlock['status']) =>
  block({ name: 'bash', status, detail: { kind: 'command', command: ' ls ' } })
const thought = block({ kind: 'thinking' })
/**
 * The cast admits "skipped", which the block status type does not list.
 */
const compaction = (status: string) => block({ kind: 'compaction', status: status as TimelineBlock['status'] })
/**
 * The block itself stays completed, so these cases show that the status in the detail wins.
 */
const question = (status: string) => block({ detail: { kind: 'user_input', status } })

// Columns are the steps, live, text, icon and title; an undefined title means that it equals the
// text. The live cancelled command names its outcome once, without a suffix, while the finished
// pair needs the suffix because its text only says that a command ran.
test.each([
  [[read, bash('running')], true, '正在运行 ls', 'terminal', 'ls'],
  [[read, bash('completed')], false, '读取了文件、运行了命令', 'book', undefined],
  [[read, bash('failed')], false, '读取了文件、命令操作', 'book', undefined],
  [[bash('completed'), bash('cancelled')], false, '运行了命令 · 已取消', 'terminal', undefined],
  [[bash('cancelled')], true, '已取消运行 ls', 'terminal', 'ls'],
  [[compaction('cancelled')], false, '上下文压缩已取消', 'compaction', undefined],
  [[compaction('cancelled')], true, '上下文压缩已取消', 'compaction', undefined],
  [[compaction('skipped')], false, '无需压缩', 'compaction', undefined],
  [[thought], false, '已思考', 'brain', undefined],
  [[read, question('pending')], true, '等待你的选择', 'wrench', undefined],
  [[read, question('answered')], false, '已确认意向', 'wrench', undefined],
] as const)('steps %# read in one line', (blocks, live, text, icon, title) => {
  expect(summarizeActionGroup(blocks, { live })).toEqual({ text, icon, title: title ?? text })
})

test('a page being fetched and a model being waited for', () => {
  const fetching = block({ name: 'yune_web_fetch', status: 'running' })
  // Returns the English variant, which shows that the given translator is used.
  const translate = (_: string, __?: string, english?: string) => english!
  expect(summarizeActionGroup([fetching], { live: true, translate }).text).toBe('Reading web page')
  expect(summarizeActionGroup([read], { live: true, waitingModel: true }).text).toBe('等待模型')
})
