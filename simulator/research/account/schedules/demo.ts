/*
 * Fills a new user's account with three scheduled tasks: a paused interval check, a weekly review
 * and a pre-market recap. The tasks are created through the same calls that the routes use, so
 * they are validated and get real timers. Past records for the recap are then added directly,
 * pointing at conversations that must already exist, so no run is started for them.
 */
import type { Edition } from '../../editions'
import { translator } from '../../language'
import type { UserData } from '../../user-data'
import { DAY_MS } from '../amounts'
import { nextTimes, type ScheduleInput } from './schedules'

/** A demo task that fired right after the start would add a conversation, a charge and a notification to a journey. */
const QUIET_START_MS = 30 * 60_000

/** Three tasks; the daily one has a month of records, of which the latest was not delivered. */
export function addDemoSchedules({ schedules, occurrences, channels, conversations }: UserData, edition: Edition) {
  const { default_locale, edition: name } = edition.capabilities
  const t = translator(default_locale)
  const providers = name === 'corvane' ? ['feishu'] : []
  for (const provider of providers) channels.link(provider)
  const add = (title: string, prompt: string, rule: Partial<ScheduleInput>) =>
    schedules.create(
      { title, prompt, kind: 'cron', timezone: edition.timezone, providers: [], ...rule },
      Date.now() + QUIET_START_MS,
    )

  // Created enabled and paused right after, which clears its timer and its next run time.
  const watch = add(
    t('盘中走势提醒', '盤中走勢提醒', 'Intraday check'),
    `${edition.subjects[0]}${t('最新走势如何？', '最新走勢如何？', ' price trend')}`,
    { kind: 'interval', interval_seconds: 7200 },
  )
  schedules.setEnabled(watch.id, false)
  // Weekday 4 is Friday here, so the review is due on Fridays at 17:00.
  add(
    t('每周持仓复盘', '每週持倉覆盤', 'Weekly review'),
    t(
      '回顾本周行情与持仓变化，列出需要留意的品种。',
      '回顧本週行情與持倉變化，列出需要留意的標的。',
      'Review the week.',
    ),
    { cron: '0 17 * * 4' },
  )
  const recap = add(
    t('开盘前小结', '開市前摘要', 'Pre-market recap'),
    t('汇总昨夜要闻，按对今日开盘的影响排序。', '彙整昨夜要聞，按對今日開市的影響排序。', 'Sum up overnight news.'),
    { cron: '30 8 * * 0-4', providers },
  )

  // The recap conversations are recognised by their titles and shared out in turn among the past
  // records.
  const recaps = conversations.all.filter(({ title }) => /小结|摘要/.test(title))
  // Thirty weekday runs reach further than the 35 days looked back, which hold about 25, so those
  // still to come are filtered out.
  const past = nextTimes(recap, 30, Date.now() - 35 * DAY_MS).filter((time) => Date.parse(time) < Date.now())
  // Reversed so that index 0 is the latest run, the one whose delivery failed. Index 6, the
  // seventh latest, becomes a skipped day with a reason and no executions.
  past.reverse().forEach((time, index) => {
    const delivery = index === 0 ? 'failed' : 'delivered'
    const executions = [{ provider: providers[0], conversation: recaps[index % recaps.length], delivery }]
    if (index === 6) occurrences.add(recap, new Date(time), [], t('当日休市。', '當日休市。', 'The market was closed.'))
    else occurrences.add(recap, new Date(time), executions)
  })
}
