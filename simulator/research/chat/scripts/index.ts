import type { LineTrouble } from '../run-line'
import type { Script } from '../script'
import { backtest, basis, chart, factor, news, prices } from './research'
import { badLine, failure, lostContext, question, recovery } from './trials'

export interface Play {
  script: Script
  /** When the question is tried again. */
  retry?: Script
  line?: LineTrouble[]
}

const SUBJECTS = /螺纹钢|沪铜|豆粕|铁矿石|原油|沪金|玻璃|沪深 ?300|贵州茅台|ETF/

/** The first words that a question holds decide what the agent does with it. */
const PLAYS: [words: RegExp, play: (subject: string) => Play][] = [
  [/提问|提問/, () => ({ script: question(false) })],
  [/挂起|掛起/, () => ({ script: question(true) })],
  [/失败|失敗/, () => ({ script: failure, retry: recovery })],
  [/上下文丢失/, () => ({ script: lostContext })],
  [/断线|斷線/, () => badLine],
  [/画图|图表|曲线/, (subject) => ({ script: chart(subject) })],
  [/因子|动量/, (subject) => ({ script: factor(subject) })],
  [/回测|策略|均线|调仓/, (subject) => ({ script: backtest(subject) })],
  [/新闻|要闻|消息|小结/, () => ({ script: news() })],
  [/基差|价差/, (subject) => ({ script: basis(subject) })],
  [/行情|走势|持仓|背离/, (subject) => ({ script: prices(subject) })],
]

export function playFor(question: string, answer: (question: string) => string): Play {
  const play = PLAYS.find(([words]) => words.test(question))?.[1]
  return play ? play(question.match(SUBJECTS)?.[0] ?? '螺纹钢') : { script: [{ say: answer(shorten(question)) }] }
}

/** What the user added while the agent was at work. */
export const acknowledge = (text: string): string => `收到补充：“${shorten(text)}”。后面按这一点调整。`

/** A message in one line, without the addresses of its references. */
export function shorten(text: string, length = 40): string {
  const line = text
    .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/\s+/g, ' ')
    .trim()
  return [...line].length > length ? `${[...line].slice(0, length).join('')}…` : line
}
