/*
 * Supplies scripted conversations in which the agent asks first, fails, recovers, loses its
 * context or has its stream broken. A script is a list of steps, played in order; a step is either
 * a finished reply or, as in `question`, a function that gets the user's choices and builds the
 * reply from them. A step with `fail` is the last of its script here, because the run ends there.
 * Stream faults stand beside their script rather than in it, since they disturb how the answer is
 * sent and not what it says.
 */
import type { Translate } from '../../language'
import type { Question } from '../runs/run-events'
import type { StreamFault } from '../runs/run-stream'
import type { Ask, Script } from '../script'
import { bash } from './task'
import { paragraphs } from './text'

/**
 * The order matters: the second step of `question` takes the choices by position as `[period,
 * risk]`, so a question added or moved here must be matched there. The mark for a recommended
 * option belongs at the very end of its label, where `answerText` cuts it off again: "Three years
 * (Recommended)" is repeated to the user as "Three years".
 */
const questionsIn = (t: Translate): Question[] => [
  {
    id: 'period',
    header: t('回测区间', '回測區間', 'Period'),
    question: t('这次回测看多长时间？', '這次回測看多長時間？', 'How long should the backtest be?'),
    multi_select: false,
    options: [
      {
        id: 'three',
        label: t('近三年（推荐）', '近三年（推薦）', 'Three years (Recommended)'),
        description: t('覆盖一轮完整的涨跌', '涵蓋一輪完整的漲跌', 'Covers a full cycle'),
      },
      {
        id: 'one',
        label: t('近一年', '近一年', 'One year'),
        description: t('更贴近当前行情，样本较少', '更貼近目前行情，樣本較少', 'More recent, but fewer samples'),
      },
    ],
  },
  {
    id: 'risk',
    header: t('风险控制', '風險控制', 'Risk controls'),
    question: t('要加入哪些风险控制？', '要加入哪些風險控制？', 'Which risk controls should it have?'),
    multi_select: true,
    options: [
      { id: 'stop', label: t('2 倍 ATR 止损', '2 倍 ATR 止損', '2 × ATR stop') },
      { id: 'limit', label: t('单品种仓位不超过 20%', '單一標的倉位不超過 20%', 'At most 20% in one instrument') },
      { id: 'volatility', label: t('按波动率调仓', '按波動率調倉', 'Size by volatility') },
    ],
  },
]

/** The agent asks before it answers; with `suspend` the run ends while it waits. */
export const question = (t: Translate, options: Pick<Ask, 'suspend' | 'isLost'> = {}): Script => [
  {
    think: t(
      '区间和风险控制会明显影响结果，先向用户确认。',
      '區間和風險控制會明顯影響結果，先向使用者確認。',
      'The period and the risk controls matter, so ask first.',
    ),
    say: t('开始之前，有两点需要你来定。', '開始之前，有兩點需要你來定。', 'Two things are for you to decide.'),
    ask: { questions: questionsIn(t), allow_skip: true, ...options },
  },
  ([period, risk]) => ({
    say: paragraphs(
      t('明白，按你的选择来：', '明白，按你的選擇來：', 'Understood:'),
      `- ${t('回测区间：', '回測區間：', 'Period: ')}${period}\n- ${t('风险控制：', '風險控制：', 'Risk controls: ')}${risk}`,
      t(
        '接下来可以直接说“开始回测”，我会用这套设置运行，并与不加风险控制的版本对比。',
        '接下來可以直接說「開始回測」，我會用這套設定執行，並與不加風險控制的版本比較。',
        'Say "start the backtest" and I will compare it with a version without risk controls.',
      ),
    ),
  }),
]

/**
 * The text stops in mid-sentence on purpose, to show a partial answer followed by an error. The
 * tool step before it succeeds, so the failed run has both a finished command and unfinished text
 * in its record.
 */
export const failure = (t: Translate): Script => [
  {
    think: t('先读取数据。', '先讀取資料。', 'Load the data first.'),
    tools: [{ name: 'bash', detail: { kind: 'command', command: 'python load.py', exitCode: 0 }, ms: 700 }],
  },
  {
    say: t(
      '数据已经读取，共 726 个交易日。初步来看，收益主要集中在',
      '資料已經讀取，共 726 個交易日。初步來看，收益主要集中在',
      'I loaded 726 trading days. At first sight, most of the return comes from',
    ),
    fail: { error_code: 'model_service_unavailable', user_message: 'upstream unavailable' },
  },
]

/**
 * Picks up the sentence that `failure` leaves open, so the two must keep telling the same story.
 * It needs no tool step, because the data counts as loaded already.
 */
export const recovery = (t: Translate): Script => [
  {
    say: t(
      '模型服务已恢复，接着刚才的数据完成了分析：收益主要集中在趋势明确的两个季度，其余时间基本持平。',
      '模型服務已恢復，接著剛才的資料完成了分析：收益主要集中在趨勢明確的兩個季度，其餘時間基本持平。',
      'The model is back. Most of the return comes from two quarters with a clear trend.',
    ),
  },
]

/**
 * The command has no output and its outcome is unknown, so the reply neither claims success nor
 * failure. It asks the user to check first, since running it again might apply the change twice.
 */
export const uncertainCommand: Script = [
  { tools: [bash('python rebalance.py --apply', '', { isUncertain: true })] },
  { say: '沙箱在命令结束前断开，无法确认脚本是否已经执行完。请先核对结果，再决定是否重新运行。' },
]

/**
 * Breaks off after its first words like `failure`, but gives only an error code and no message for
 * the user.
 */
export const lostContext: Script = [{ say: '继续之前的分析，', fail: { error_code: 'SESSION_CONTEXT_MISSING' } }]

/** The stream breaks, repeats events, skips one, closes and is refused; the answer itself is complete. */
export const brokenStream: { script: Script; streamFaults: StreamFault[] } = {
  script: [
    {
      say: `这段回答在传送途中会断开几次，但每个字都应该只出现一次：

${Array.from({ length: 12 }, (_, at) => `${at + 1}. 第 ${at + 1} 行，前后各有一行相邻。`).join('\n')}

如果上面从 1 到 12 没有缺号，也没有重复，说明断线后接得完整。`,
    },
  ],
  streamFaults: [
    { at: 12, drop: 'broken' },
    { at: 24, repeat: 6 },
    { at: 36, lose: true },
    { at: 52, drop: true, refuse: 503 },
  ],
}
