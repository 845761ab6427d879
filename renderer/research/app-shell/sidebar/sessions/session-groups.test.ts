/*
 * Checks how sessions are grouped by local date and which badge a session's activity yields. The
 * grouping test fixes both the time zone and the clock, because the same timestamp can fall on
 * another day elsewhere; both are restored after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { ResearchSession, SessionActivity } from '@/renderer/research/foundation/records/sessions'
import { groupSessionsByDate, sessionActivityBadge } from './session-groups'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

const session = (id: string, updated_at: string, part: Partial<ResearchSession> = {}): ResearchSession => ({
  id,
  updated_at,
  title: id,
  pinned: false,
  active_run_id: null,
  current_path_id: null,
  path_revision: '1',
  ...part,
})
/**
 * Returns the first text it is given, so the expected labels are the Chinese ones.
 */
const t = (text: string) => text

test('pinned first, then today, then month by month, each newest first', () => {
  vi.stubEnv('TZ', 'Asia/Shanghai')
  // Months count from 0, so this is noon on 20 February 2025.
  vi.useFakeTimers({ now: new Date(2025, 1, 20, 12) })
  const groups = groupSessionsByDate(
    [
      session('old', '2024-12-31T12:00:00'),
      session('lost', 'never'),
      session('pinned without date', '', { pinned: true }),
      session('january', '2025-01-05T12:00:00'),
      session('night', '2025-02-19T16:30:00'),
      session('noon', '2025-02-20T11:00:00+08:00'),
      session('pinned today', '2025-02-20T02:00:00', { pinned: true }),
      session('yesterday', '2025-02-19T10:00:00'),
    ],
    t,
  )
  // Times without an offset are read as UTC: 'night' at 16:30 on the 19th is 00:30 on the 20th in
  // Shanghai and counts as today, while 'yesterday' at 10:00 is 18:00 on the 19th.
  expect(groups.map(({ label, sessions }) => [label, ...sessions.map(({ id }) => id)])).toEqual([
    ['置顶', 'pinned today', 'pinned without date'],
    ['今天', 'noon', 'night'],
    ['2025-02', 'yesterday'],
    ['2025-01', 'january'],
    ['2024-12', 'old'],
    ['日期未知', 'lost'],
  ])
})

test.each<[string, SessionActivity | undefined, string | undefined]>([
  ['running', { state: 'running' }, 'running'],
  ['with an active run but no activity', undefined, 'running'],
  ['queued', { state: 'queued' }, undefined],
  ['done', { completion_seq: 2, last_completion: { status: 'completed', root_turn_id: 'r' } }, 'completed'],
  ['failed', { completion_seq: 2, last_completion: { status: 'failed', root_turn_id: 'r' } }, 'failed'],
  [
    'seen',
    { completion_seq: 2, read_completion_seq: 2, last_completion: { status: 'failed', root_turn_id: 'r' } },
    undefined,
  ],
])('a conversation %s', (_, activity, kind) => {
  // Each row has an active run id, so the queued and finished rows also prove that a given
  // activity outweighs it.
  expect(sessionActivityBadge(session('a', '', { activity, active_run_id: 'r' }), t)?.kind).toBe(kind)
})
