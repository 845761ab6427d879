/*
 * Translates cost texts that were already put together in Simplified Chinese, by replacing the
 * known phrases inside them. The first column of the table is both the search key and the
 * Simplified Chinese output. Amounts are handled after the phrases, by a pattern of their own.
 * Whatever matches neither stays as it is.
 */
import type { Translate } from '@/renderer/research/foundation/i18n'

/**
 * The first text of a row must equal the phrase in the incoming text to the character, including
 * spaces and the closing full stop, or the phrase stays untranslated. These texts also go into a
 * regular expression without escaping, so a new one must not contain characters such as a bracket,
 * a plus sign or an ASCII question mark. A repeated first text would take the translations of its
 * last row.
 */
const COST_TEXTS: [zhCN: string, zhTW: string, en: string][] = [
  ['缺少完整用量', '缺少完整用量', 'Complete usage unavailable'],
  [
    '这是继承的部分运行记录，不能将整轮账单或估算当作部分费用。',
    '這是繼承的部分執行記錄，不能將整輪帳單或估算視為部分費用。',
    'This is an inherited partial run; the full-turn bill or estimate cannot be treated as a partial charge.',
  ],
  ['账单记录缺失', '帳單記錄缺失', 'Billing record missing'],
  [
    '此运行暂时没有可核对的算力记录。',
    '此執行暫時沒有可核對的算力記錄。',
    'No Credits record is available for this run yet.',
  ],
  ['待复核', '待覆核', 'Needs review'],
  ['免收', '免收', 'Waived'],
  ['部分扣款', '部分扣款', 'Partially charged'],
  ['部分扣款 · 待结算', '部分扣款 · 待結算', 'Partially charged · settlement pending'],
  ['目前已扣', '目前已扣', 'Charged so far'],
  ['已扣', '已扣', 'Charged'],
  ['，总费用 ', '，總費用 ', ', total cost '],
  ['待结算', '待結算', 'Settlement pending'],
  ['试算 · 未扣费', '試算 · 未扣費', 'Estimate · not charged'],
  ['估算 · 待结算', '估算 · 待結算', 'Estimated · settlement pending'],
  ['费用未知', '費用未知', 'Cost unknown'],
  [
    '试算使用本轮冻结的展示价格。',
    '試算使用本輪凍結的顯示價格。',
    'The estimate uses the display prices frozen for this run.',
  ],
  [
    '本轮冻结价格不可用，试算使用当前展示价格，不能作为历史实收金额。',
    '本輪凍結價格不可用，試算使用目前顯示價格，不能作為歷史實收金額。',
    'The frozen prices for this run are unavailable. Current display prices are used for an estimate and are not historical charges.',
  ],
  ['本轮价格规则不可用。', '本輪價格規則不可用。', 'Pricing rules for this run are unavailable.'],
  [
    '模型算力按基础费率及账单换算比例试算，高低峰和长上下文可能使最终值不同。',
    '模型算力依基本費率及帳單換算比例試算，尖峰／離峰與長上下文可能使最終值不同。',
    'Model charges are estimated in Credits from base rates and the billing conversion ratio; peak pricing and long context may change the final amount.',
  ],
  [
    '联网搜索算力尚未确定，当前总费用不完整。',
    '網路搜尋算力尚未確定，目前總費用不完整。',
    'Credits for web search are not yet known, so the current total is incomplete.',
  ],
  [
    '本轮总费用已包含账单确认的联网搜索算力。',
    '本輪總費用已包含帳單確認的網路搜尋算力。',
    'The confirmed Credits for web search are included in this run total.',
  ],
  [
    '网页读取算力尚未确定，当前总费用不完整。',
    '網頁讀取算力尚未確定，目前總費用不完整。',
    'Credits for web fetch are not yet known, so the current total is incomplete.',
  ],
  [
    '本轮总费用已包含账单确认的网页读取算力。',
    '本輪總費用已包含帳單確認的網頁讀取算力。',
    'The confirmed Credits for web fetch are included in this run total.',
  ],
  ['影子计费', '影子計費', 'Shadow billing'],
  ['计费关闭', '計費已關閉', 'Billing disabled'],
  ['不会实际扣费。', '不會實際扣費。', 'No charge will be made.'],
  [
    '用量或价格不完整，无法试算。',
    '用量或價格不完整，無法試算。',
    'Usage or prices are incomplete, so an estimate is unavailable.',
  ],
  [
    '算力记录需要复核，暂不视为已完成扣款。',
    '算力記錄需要覆核，目前不視為已完成扣款。',
    'The Credits record needs review and is not treated as a completed charge.',
  ],
  ['本轮实际算力为零。', '本輪實際算力為零。', 'No Credits were charged for this run.'],
  ['账单算力已确定，等待结算。', '帳單算力已確定，等待結算。', 'The billed Credits are known and awaiting settlement.'],
  [
    '账单尚不完整，且缺少可用的试算价格、换算比例或用量。',
    '帳單尚不完整，且缺少可用的試算價格、換算比例或用量。',
    'The bill is incomplete and lacks usable estimate prices, a conversion ratio, or usage data.',
  ],
  [
    '账单尚不完整，且缺少完整用量、历史展示价格或算力换算比例。',
    '帳單尚不完整，且缺少完整用量、歷史顯示價格或算力換算比例。',
    'The bill is incomplete and lacks complete usage, historical display prices, or a Credits conversion ratio.',
  ],
  ['账单仍在更新。', '帳單仍在更新。', 'Billing is still updating.'],
  ['网页读取费用未知', '網頁讀取費用未知', 'Web fetch cost unknown'],
  ['当前没有可用的会话账单范围。', '目前沒有可用的工作階段帳單範圍。', 'No session billing scope is available.'],
  [
    '账单数据与当前会话路径不匹配，暂不可用。',
    '帳單資料與目前工作階段路徑不符，暫時無法使用。',
    'Billing data does not match the current session path and is unavailable.',
  ],
  ['读取账单超时，稍后可重试。', '讀取帳單逾時，稍後可重試。', 'Loading billing timed out. Please retry later.'],
  ['账单暂不可用，稍后可重试。', '帳單暫時無法使用，稍後可重試。', 'Billing is unavailable. Please retry later.'],
  ['当前逻辑轮费用暂不可用。', '目前邏輯輪費用暫不可用。', 'The current turn cost is unavailable.'],
  [
    '此物理运行缺少可核对的算力记录。',
    '此實體執行缺少可核對的算力記錄。',
    'This physical run has no verifiable Credits record.',
  ],
]

const BY_TEXT = new Map(COST_TEXTS.map((texts) => [texts[0], texts]))

/** Longest first, so that a whole status wins over a word inside it. */
const ANY_TEXT = new RegExp([...BY_TEXT.keys()].sort((a, b) => b.length - a.length).join('|'), 'g')

/**
 * With the unit `Credits`, `已扣 12.5 算力，总费用 20 算力。` first becomes `Charged 12.5 算力, total cost 20
 * 算力。` in English. The amount step then gives `Charged 12.5 Credits, total cost 20 Credits.`
 */
export function localizeCostText(text: string, t: Translate, unit: string): string {
  // English needs a space between sentences where Chinese has none, so a phrase that ends with a
  // Chinese full stop gets one after it. The space after the last sentence is trimmed at the end.
  const translate = (found: string) => t(...BY_TEXT.get(found)!) + (found.endsWith('。') ? t('', '', ' ') : '')
  const fullStop = t('。', '。', '. ')
  // The order of the steps matters. The comma before `不会实际扣费` is replaced while the phrase is
  // still Chinese. In English it becomes a full stop, since the translation starts a new sentence,
  // and the phrase itself is left for the table. Amounts may have grouped digits and decimals,
  // such as 1,234.5, and take the caller's unit in every language. A space added after a sentence
  // can meet one that was already there, so runs of spaces shrink to one.
  return text
    .replace('，不会实际扣费', `${t('，', '，', '. ')}不会实际扣费`)
    .replace(ANY_TEXT, translate)
    .replace(
      /(\d[\d,]*(?:\.\d+)?) 算力(。)?/g,
      (_, number: string, stop?: string) => `${number} ${unit}${stop ? fullStop : ''}`,
    )
    .replace(/ {2,}/g, ' ')
    .trimEnd()
}
