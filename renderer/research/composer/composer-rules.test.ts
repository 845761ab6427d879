/*
 * Checks the composer's rules as plain functions, without mounting anything. Most tests are tables
 * that pair an input with its expected result, reduced to a short text or a flag so that a case
 * fits on one line. The price tests turn the sections of modelFacts into lists of strings and
 * compare whole sections.
 */
import { expect, test } from 'vitest'
import {
  serializeInlineReference,
  SKILL_CREATOR_PATH,
} from '@/renderer/research/conversation-engine/references/inline-reference'
import { multiplyDecimal } from '@/renderer/research/foundation/amounts/exact-decimal'
import { DEFAULT_UPLOAD_LIMITS } from '@/renderer/research/foundation/endpoints/upload-client'
import type { ModelPricing } from '@/renderer/research/foundation/records/user'
import { modelFacts } from './models/model-facts'
import { sendIntent } from './send-rules'
import { detectSuggestionTrigger } from './suggestions/suggestion-trigger'
import { fitsLimits } from './uploads/upload-rules'

const FILE = serializeInlineReference({ kind: 'file', path: 'a.md', label: 'a.md' })
const CREATOR = serializeInlineReference({ kind: 'skill', path: SKILL_CREATOR_PATH, label: 'creator' })

// "|" marks the caret.
test.each([
  ['@abc|', '@abc'],
  ['看看@a/b|', '@a/b'],
  ['/cl|one', '/cl whole'],
  ['use /da|', '/da'],
  ...['me@x|', '@a b|', '|@a', 'a/b|', '和/或|', 'https:/|', './|', '看 ~/|', 'C:/|', '/us|r/bin', `${FILE}|`].map(
    (text) => [text, undefined],
  ),
])('trigger of %s', (marked, expected) => {
  // The marker's index is also the caret's offset once the marker is removed, as it is the only
  // one in the text.
  const snapshot = { text: marked!.replace('|', ''), caret: marked!.indexOf('|'), selectionEmpty: true, focused: true }
  const found = detectSuggestionTrigger({ ...snapshot, composing: false }, 'scope') ?? undefined
  expect(found && `${found.kind}${found.query}${found.leadingSlashToken ? ' whole' : ''}`).toBe(expected)
})

test.each([
  [` /clone ${FILE} `, '/clone'],
  ['/clone this', '未知命令'],
  ['/clones', '未知命令'],
  ['/new\n', '/new'],
  ['/stop now', '未知命令'],
  ['/compact keep the numbers', 'message'],
  [`/compact ${FILE}`, '控制命令'],
  ['/create_skill', '请描述需求'],
  [CREATOR, '请描述需求'],
  [`${CREATOR} a daily recap`, 'message'],
])('sending %j means %s', (text, expected) => {
  const intent = sendIntent(text)
  let meaning = 'message'
  if (intent.kind === 'command') meaning = intent.command
  if (intent.kind === 'refusal') meaning = intent.notice[0]
  // A partial match lets the table quote just a piece of a refusal's first text.
  expect(meaning).toContain(expected)
})

// A file may have 52,428,800 bytes but not one more. 19 references and one file make 20 and fit,
// while 21 do not. Five files of 50,000,000 bytes pass singly but fail together.
test.each([
  [[52_428_800], 19, true],
  [[52_428_801], 0, false],
  [[1, 1], 19, false],
  [Array<number>(11).fill(1), 0, false],
  [Array<number>(5).fill(50_000_000), 0, false],
])('files of %j beside %i references fit: %s', (sizes, held, fits) => {
  const files = sizes.map((size) => ({ size }))
  expect(fitsLimits(files, held, DEFAULT_UPLOAD_LIMITS)).toBe(fits)
})

// Exponents and a missing leading zero are accepted, and text or numbers without a value give
// null.
test.each([
  ['0.000001', '1e6', '1'],
  [0.1, '.3', '0.03'],
  ['-.5', 2, '-1'],
  ['.', 1, null],
  [NaN, 1, null],
])('%j × %j is exactly %j', (a, b, product) => expect(multiplyDecimal(a, b)).toBe(product))

function priceTexts(display_pricing: ModelPricing, rate = '10') {
  const model = { id: 'm', name: 'M', display_pricing, display_price_to_compute: rate }
  // The first section holds no prices and is dropped.
  const [, ...sections] = modelFacts(model, 'zh-CN', (zhCN) => zhCN)
  return sections.map(({ title, notes = [], lines }) => [title, ...notes, ...lines.map((line) => line.join(''))])
}

test('each price line shows its own field, multiplied into Credits', () => {
  // The fields differ in value, so a line that read the wrong one would show. At a rate of 10, an
  // input of 0.1 becomes 1, and 2 with the long-context multiplier.
  const flat = { input: '0.1', output: '0.2', cache_read: '0.03', cache_write: '0.4', cache_write_1h: '150' }
  const long_context = {
    input_threshold: 128_000,
    threshold_inclusive: true,
    input_multiplier: 2,
    output_multiplier: 7,
  }
  expect(priceTexts({ ...flat, long_context })).toEqual([
    [
      '算力单价 / 100 万 tokens（已含平台服务费）',
      ...['输入：1 算力', '输出：2 算力', '缓存命中：0.3 算力'],
      ...['缓存写（5 分钟）：4 算力', '缓存写（1 小时）：1,500 算力'],
    ],
    [
      '长上下文算力单价 / 100 万 tokens（输入 ≥ 12.8 万 tokens，已含平台服务费）',
      '倍率：输入与缓存读取/写入 ×2；输出 ×7',
      ...['输入：2 算力', '输出：14 算力', '缓存命中：0.6 算力'],
      ...['缓存写（5 分钟）：8 算力', '缓存写（1 小时）：3,000 算力'],
    ],
  ])

  // The weekdays are unsorted and contain 4 twice, yet must read as Monday to Friday. Off-peak has
  // no cache prices: the read shows a dash, the write takes the input price, 4 × 10 = 40.
  const time_of_use = {
    timezone: 'Asia/Shanghai',
    basis: 'started',
    peak_weekdays: [5, 1, 2, 3, 4, 4],
    peak: { input: 1, output: 2, cache_read: 3 },
    off_peak: { input: 4, output: 5 },
  }
  expect(priceTexts({ ...flat, time_of_use }).map((section) => section.slice(1))).toEqual([
    ['输入：10 算力', '输出：20 算力', '缓存命中：30 算力', '缓存写：10 算力（同输入价）'],
    ['输入：40 算力', '输出：50 算力', '缓存命中：—', '缓存写：40 算力（同输入价）'],
    ['高峰时段：北京时间 周一至周五 未配置时段；其余时段为低峰', '价格档位依据: started'],
  ])
  // A blank rate leaves nothing to multiply by, so one notice replaces the prices.
  expect(priceTexts(flat, ' ')).toEqual([['算力单价暂不可用']])
})
