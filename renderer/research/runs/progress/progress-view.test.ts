/*
 * Tests the progress card's model for both kinds of run, with Chinese texts and a fixed `NOW`. The
 * table compares the stage states, drawn as one mark per stage, and the summary line; the last
 * test checks single figures.
 */
import { expect, it } from 'vitest'
import type { StrategyBacktest } from '@/renderer/research/foundation/records/runs'
import { progressView } from './progress-view'

/**
 * Seconds after the epoch as an ISO string, whereas `NOW` is in milliseconds: 75,000 is 75 s,
 * hence 1 分 15 秒 for a run created at 0.
 */
const at = (seconds: number) => new Date(seconds * 1000).toISOString()
const NOW = 75_000
const MARKS = { complete: '✓', active: '>', pending: '.', failed: '✗', cancelled: '■' }
/**
 * `queued` is done by its elapsed time and `validation` is under way, which makes it the one stage
 * that can be inferred. In the `warmup` case it stays pending, because an unknown report rules out
 * inference.
 */
const timings = { queued: { elapsed_ms: 2000 }, validation: { started_at: at(70) } }

it.each([
  ['strategy', { status: 'queued' }, '✓>......', '等待计算资源 · 总耗时 1 分 15 秒'],
  [
    'strategy',
    {
      status: 'running',
      factor_binding: { factor_id: 'f', factor_version_id: 'v' },
      progress: { stage: 'validation' },
    },
    '✓✓✓>.....',
    '校验策略与参数 · 总耗时 1 分 15 秒',
  ],
  [
    'strategy',
    { status: 'running', progress: { stage: 'warmup', stage_timings: timings } },
    '.✓......',
    '未知阶段：warmup · 总耗时 1 分 15 秒',
  ],
  [
    'strategy',
    { status: 'failed', finished_at: at(9), progress: { stage_timings: timings } },
    '.✓✗.....',
    '阶段信息暂不可用 · 总耗时 9 秒',
  ],
  ['factor', { status: 'cancelled', finished_at: at(3) }, '■........', '任务排队 · 已停止 · 总耗时 3 秒'],
  ['factor', { status: 'failed', progress: { stage: 'clean' } }, '✓✓✓✗.....', '清洗标准化 · 失败 · 总耗时 —'],
  ['factor', { status: 'succeeded', finished_at: at(48) }, '✓✓✓✓✓✓✓✓✓', '9 个阶段全部完成 · 总耗时 48 秒'],
  ['factor', { status: 'paused', progress: null }, '.........', '阶段未知 · 状态未知 · 总耗时 —'],
] as const)('%s %j', (kind, run, states, summary) => {
  const view = progressView(kind, { created_at: at(0), ...run }, NOW)
  expect(view.stages.map(({ state }) => MARKS[state]).join('')).toBe(states)
  expect(view.summary).toBe(summary)
})

it('ties each figure to its field', () => {
  const run: StrategyBacktest = {
    status: 'running',
    created_at: at(0),
    peak_rss_bytes: 1.5 * 2 ** 30,
    progress: { percent: 140, stage_timings: timings },
    billing_status: 'settling',
    charged_credits: '7.5',
    refunded_credits: '1.25',
  }
  const { resources, stages, percent } = progressView('strategy', run, NOW)
  // The credits are net of the refund: 7.5 - 1.25 = 6.25.
  expect(resources).toEqual([
    { label: '总耗时', value: '1 分 15 秒' },
    { label: '内存峰值', value: '1.5 GiB' },
    { label: '消耗算力', value: expect.stringContaining('6.25'), note: '未结算' },
  ])
  expect(percent).toBe(100)
  // `validation` started at 70 s and is still running at 75 s, hence 5 秒.
  expect(stages.slice(0, 3).map(({ time }) => time)).toEqual(['—', '2 秒', '5 秒'])
  expect(progressView('factor', { status: 'queued', created_at: at(0) }, NOW).stages[0].time).toBe('1 分 15 秒')
})
