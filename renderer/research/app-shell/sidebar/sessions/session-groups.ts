/*
 * Turns session records into what the sidebar shows: dated groups in display order, and a badge
 * for a session's run state. Grouping assigns each session one key, collects the sessions by key,
 * then sorts the keys and the members separately. The badge is derived from one session alone and
 * does not depend on the grouping.
 */
import type { ResearchSession } from '@/renderer/research/foundation/records/sessions'
import { serverTime } from '@/renderer/research/foundation/server-time'
import type { Translate } from '@/renderer/research/foundation/i18n'

export interface SessionGroup {
  /** "pinned", "today", a month as "YYYY-MM", or "unknown". */
  key: string
  label: string
  sessions: ResearchSession[]
}

/**
 * Uses the local time zone. Zero padding makes text order match date order and puts the month in
 * the first seven characters.
 */
function localDate(time: Date): string {
  const two = (part: number) => String(part).padStart(2, '0')
  return `${String(time.getFullYear()).padStart(4, '0')}-${two(time.getMonth() + 1)}-${two(time.getDate())}`
}

/** Pinned conversations first, then those of today, then by month, each group newest first. */
export function groupSessionsByDate(
  sessions: readonly ResearchSession[],
  t: Translate,
  now = new Date(),
): SessionGroup[] {
  const today = localDate(now)
  const labels: Record<string, string> = {
    pinned: t('置顶', '置頂', 'Pinned'),
    today: t('今天', '今天', 'Today'),
    unknown: t('日期未知', '日期不明', 'Date unknown'),
  }
  const groups = new Map<string, { session: ResearchSession; time: number }[]>()
  for (const session of sessions) {
    const updated = new Date(serverTime(session.updated_at))
    const isKnown = !Number.isNaN(updated.getTime())
    const date = isKnown ? localDate(updated) : 'unknown'
    // "unknown" has exactly seven letters, so the cut leaves it whole.
    let key = date.slice(0, 7)
    if (date === today) key = 'today'
    // This check comes last so that a pinned session of today appears only under "pinned".
    if (session.pinned) key = 'pinned'
    // An unknown time becomes -Infinity, which sorts a pinned session without a date after the
    // dated ones.
    groups.set(key, [...(groups.get(key) ?? []), { session, time: isKnown ? updated.getTime() : -Infinity }])
  }
  // What remains besides the fixed keys are "YYYY-MM" months, whose reversed text order is newest
  // first.
  const months = [...groups.keys()]
    .filter((key) => !Object.hasOwn(labels, key))
    .sort()
    .reverse()
  return ['pinned', 'today', ...months, 'unknown'].flatMap((key) => {
    const members = groups.get(key)
    if (!members) return []
    // Equal times are handled first because -Infinity minus -Infinity is NaN. Sessions with equal
    // times keep their input order.
    members.sort((a, b) => (a.time === b.time ? 0 : b.time - a.time))
    return [{ key, label: labels[key] ?? key, sessions: members.map(({ session }) => session) }]
  })
}

export interface SessionBadge {
  kind: 'running' | 'completed' | 'failed'
  label: string
  description: string
}

/** Marks a running conversation, or one with an unread result. */
export function sessionActivityBadge({ activity, active_run_id }: ResearchSession, t: Translate): SessionBadge | null {
  // The run id counts only when there is no activity; a queued session with a run id is not marked
  // as running.
  if (activity ? activity.state === 'running' : active_run_id) {
    return {
      kind: 'running',
      label: t('运行中', '執行中', 'Running'),
      description: t('此会话正在运行', '此對話正在執行', 'This conversation is running'),
    }
  }
  const { completion_seq = 0, read_completion_seq = 0, last_completion: last } = activity ?? {}
  // A missing sequence number counts as 0, so completion 2 with no read number is unread, and with
  // read number 2 it is seen.
  if (!last || completion_seq <= read_completion_seq) return null
  if (last.status === 'failed') {
    return {
      kind: 'failed',
      label: t('运行失败', '執行失敗', 'Run failed'),
      description: t(
        '此会话最近一次运行失败，尚未查看',
        '此對話最近一次執行失敗，尚未查看',
        'The latest run failed and has not been viewed',
      ),
    }
  }
  // Any unread last status other than 'failed' ends up here.
  return {
    kind: 'completed',
    label: t('运行完成', '執行完成', 'Run completed'),
    description: t(
      '此会话最近一次运行已完成，尚未查看',
      '此對話最近一次執行已完成，尚未查看',
      'The latest run completed and has not been viewed',
    ),
  }
}
