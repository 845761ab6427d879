/*
 * Chooses the scripted reply to a question by its words and packs it with whatever retry, stream
 * faults and billing case go with it. `scenarioFor` first strips the references, then derives the
 * locale and subject, and passes them as one `Task` to the chosen builder. Builders return either
 * a bare script or a whole scenario, which is brought to one shape at the end. `acknowledge`
 * answers a message separately, without the table.
 */
import { billingDay } from '../../account/amounts'
import { localeOf, translator } from '../../language'
import type { UserData } from '../../user-data'
import type { Conversation, Question } from '../conversation'
import { BILLING_CASES, type BillingCase } from '../costs'
import type { StreamFault } from '../runs/run-stream'
import type { Script } from '../script'
import { analyseFactor, backtestStrategy, repair, tune } from './assets'
import { createSchedule, createSkill, editFile, reviewFiles } from './files'
import { basis, chart, clarify, factorStudy, news, prices, trendStudy } from './research'
import { everyStep, failedWrite, hostile, longAnswer, manySteps, richAnswer } from './stress'
import type { Task } from './task'
import { shorten } from './text'
import { brokenStream, failure, lostContext, question, recovery, uncertainCommand } from './trials'

export interface Scenario {
  script: Script
  /** Played when the question is retried. */
  retry?: Script
  streamFaults?: StreamFault[]
  /**
   * A `billing:` marker in the question replaces a case that the builder set.
   */
  billing?: BillingCase
}

/** The first row whose words a question holds decides what the agent does. */
const SCENARIOS: [words: RegExp, build: (task: Task) => Script | Scenario][] = [
  [/提问|提問|\bask me\b/i, ({ t }) => question(t)],
  [/挂起|掛起/, ({ t }) => question(t, { suspend: true })],
  [/答案丢失/, ({ t }) => ({ script: question(t, { isLost: true }), retry: recovery(t) })],
  [/结果不明/, () => uncertainCommand],
  [/写入失败/, failedWrite],
  [/失败|失敗/, ({ t }) => ({ script: failure(t), retry: recovery(t) })],
  [/上下文丢失/, () => lostContext],
  [/断线|斷線/, () => brokenStream],
  [/恶意|hostile/i, hostile],
  [/长回答|long answer/i, longAnswer],
  [/多步骤|many steps/i, manySteps],
  [/所有步骤|所有步驟|every step/i, everyStep],
  [/排版|markdown/i, richAnswer],
  [/修复这个执行报错|修復這個執行錯誤|fix this execution error/i, repair],
  [/调优|調優|\btun(e|ing)\b/i, tune],
  [/每个工作日|每個工作日|every weekday/i, createSchedule],
  [/创建技能|建立技能|create a skill/i, createSkill],
  [/修改|改成|\bedit\b/i, editFile],
  [/画图|图表|曲线|畫圖|圖表|曲線|\b(chart|plot)\b/i, chart],
  [/因子|动量|動量|factor|momentum/i, (task) => (task.origin ? analyseFactor(task) : factorStudy(task))],
  [/回测|策略|均线|回測|均線|backtest|strategy/i, (task) => (task.origin ? backtestStrategy(task) : trendStudy(task))],
  [/调仓|調倉/, trendStudy],
  [/新闻|要闻|消息|小结|新聞|要聞|摘要|news/i, news],
  [/基差|价差/, basis],
  [/行情|走势|涨跌|持仓|背离|走勢|漲跌|持倉|波動|price|trend|moves/i, prices],
]

/** With `past`, the scenario of a turn that was answered at that time. */
export function scenarioFor(asked: Question, conversation: Conversation, user: UserData, past?: Date): Scenario {
  const text = asked.text.replace(/\[(?:\\.|[^\]])*\]\([^)]*\)/g, '').trim()
  const { capabilities, subjects, englishSubjects } = user.edition
  const locale = localeOf(text, capabilities.locales)
  const known = locale === 'en' ? englishSubjects : subjects
  // Two words are enough and case counts: "Hang Seng Index" is found by "Hang Seng".
  const mentions = (subject: string) => text.includes(subject.split(' ').slice(0, 2).join(' '))
  // Without a known subject, "ETF" in the text wins over the first of the list. A past turn gets
  // no `origin`, which sends factor and backtest questions to the studies that start no job.
  const task: Task = {
    text,
    subject: known.find(mentions) ?? (/ETF/.test(text) ? 'ETF' : known[0]),
    t: translator(locale),
    paths: (asked.workspace_references ?? []).map(({ path }) => path),
    assets: asked.asset_references ?? [],
    user,
    // History is filed under the day it was answered, not today.
    folder: (name) => `artifacts/${billingDay(past?.getTime() ?? Date.now())}/${name}`,
    origin: past ? undefined : () => ({ session_id: conversation.id, chat_run_id: conversation.active!.id }),
  }
  const usesSkillCreator = task.paths.some((path) => path.includes('/yune-skill-creator/'))
  const otherwise = task.paths.length > 0 ? reviewFiles : clarify
  // The skill creator's path outranks the words. Rows are tried from the top, so "写入失败" has to
  // stand above "失败", which it also contains.
  const build = usesSkillCreator ? createSkill : (SCENARIOS.find(([words]) => words.test(text))?.[1] ?? otherwise)
  const built = build(task)
  const billing = /billing:([a-z-]+)/.exec(text)?.[1] ?? ''
  // The own-key check ignores an unknown marker, including names that objects inherit.
  return {
    ...(Array.isArray(built) ? { script: built } : built),
    ...(Object.hasOwn(BILLING_CASES, billing) && { billing: billing as BillingCase }),
  }
}

/** The reply to a steering message. */
export function acknowledge(text: string, locales: string[]): string {
  const quoted = shorten(text)
  return translator(localeOf(text, locales))(
    `收到补充：“${quoted}”。后面按这一点调整。`,
    `收到補充：「${quoted}」。後面按這一點調整。`,
    `Noted: "${quoted}". I will adjust the rest.`,
  )
}
