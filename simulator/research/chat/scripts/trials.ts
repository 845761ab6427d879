import type { Question } from '../runs/run-events'
import type { StreamFault } from '../runs/run-stream'
import type { Script } from '../script'

const QUESTIONS: Question[] = [
  {
    id: 'period',
    header: '回测区间',
    question: '这次回测看多长时间？',
    multi_select: false,
    options: [
      { id: 'three', label: '近三年（推荐）', description: '覆盖一轮完整的涨跌' },
      { id: 'one', label: '近一年', description: '更贴近当前行情，样本较少' },
    ],
  },
  {
    id: 'risk',
    header: '风险控制',
    question: '要加入哪些风险控制？',
    multi_select: true,
    options: [
      { id: 'stop', label: '2 倍 ATR 止损' },
      { id: 'limit', label: '单品种仓位不超过 20%' },
      { id: 'volatility', label: '按波动率调仓' },
    ],
  },
]

/** The agent asks before it answers; with `suspend` the run ends while it waits. */
export const question = (suspend: boolean): Script => [
  {
    think: '区间和风险控制会明显影响结果，先向用户确认。',
    say: '开始之前，有两点需要你来定。',
    ask: { questions: QUESTIONS, allow_skip: true, suspend },
  },
  ([period, risk]) => ({
    say: `明白，按你的选择来：

- 回测区间：${period}
- 风险控制：${risk}

接下来可以直接说“开始回测”，我会用这套设置运行，并与不加风险控制的版本对比。`,
  }),
]

export const failure: Script = [
  {
    think: '先读取数据。',
    tools: [{ name: 'bash', detail: { kind: 'command', command: 'python load.py', exitCode: 0 }, ms: 700 }],
  },
  {
    say: '数据已经读取，共 726 个交易日。初步来看，收益主要集中在',
    fail: { error_code: 'model_service_unavailable', user_message: 'upstream unavailable' },
  },
]

export const recovery: Script = [
  { say: '模型服务已恢复，接着刚才的数据完成了分析：收益主要集中在趋势明确的两个季度，其余时间基本持平。' },
]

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
