/** The renderings refer to the captured parts as $1, $2 and $3. */
type Pattern = readonly [shape: RegExp, zhTW: string, en: string]

/** Messages with variable parts, by code. The first shape that matches wins. */
export const DIAGNOSTIC_PATTERNS: Record<string, Pattern[]> = {
  UNKNOWN_IDENTIFIER: [[/^unknown factor identifier: (.+)$/, '未知的因子識別字：$1', 'Unknown factor identifier: $1']],
  INVALID_FACTOR: [
    [/^invalid factor code: line (\d+)$/, '因子原始碼第 $1 行無效。', 'Invalid factor source code on line $1.'],
    [
      /^python factor cannot bind protected name: (.+)$/,
      'Python 因子不能使用受保護的名稱：$1',
      'Python factor cannot bind protected name: $1',
    ],
    [
      /^python factor cannot access non-computational attribute: (.+)$/,
      'Python 因子不能存取非計算用途的屬性：$1',
      'Python factor cannot access non-computational attribute: $1',
    ],
    [
      /^python factor contains an unsupported (?:attribute|method name): (.+)$/,
      'Python 因子包含不支援的屬性或方法名稱：$1',
      'Python factor contains an unsupported attribute or method name: $1',
    ],
    [
      /^python factor contains an unsupported construct: (.+)$/,
      'Python 因子包含不支援的語法結構：$1',
      'Python factor contains an unsupported construct: $1',
    ],
    [
      /^unsupported (?:NumPy|pandas|scientific namespace|factor) calculation: (.+)$/,
      '不支援的計算：$1',
      'Unsupported calculation: $1',
    ],
    [/^unknown factor parameter: (.+)$/, '未知的因子參數：$1', 'Unknown factor parameter: $1'],
  ],
  SYNTAX_ERROR: [
    [/^策略代码语法错误：(.+)$/, '策略語法錯誤：$1', 'Strategy syntax error: $1'],
    [/^invalid factor code: line (\d+)$/, '因子第 $1 行語法無效。', 'Invalid factor syntax on line $1.'],
  ],
  MARKET_API_MISMATCH: [
    [
      /^(HK|US) 策略请使用 (.+?)；不支持导入 (.+)$/,
      '$1 策略請使用 $2；不支援匯入 $3。',
      '$1 strategies should use $2; importing $3 is not supported.',
    ],
    [
      /^(HK|US) 策略请通过 (.+?) 获取市场数据；(.+) 导入不受支持$/,
      '$1 策略請透過 $2 取得市場資料；不支援匯入 $3。',
      '$1 strategies should access market data through $2; importing $3 is not supported.',
    ],
  ],
  INVALID_STRATEGY_PARAMS: [
    [
      /^策略参数 (`[^`\r\n]+`) 的整数过大$/,
      '策略參數 $1 的整數過大。',
      'The integer value of strategy parameter $1 is too large.',
    ],
    [
      /^初始化以外禁止修改 context\.params（第 (\d+) 行）$/,
      '只能在 initialize 中修改 context.params（第 $1 行）。',
      'context.params cannot be modified outside initialize (line $1).',
    ],
    [
      /^策略参数必须使用静态字符串键（第 (\d+) 行）$/,
      '策略參數必須使用靜態字串鍵（第 $1 行）。',
      'Strategy parameters must use static string keys (line $1).',
    ],
    [/^代码引用了未声明参数：(.+)$/, '程式碼引用了未宣告的參數：$1', 'The code references undeclared parameters: $1'],
    [/^代码声明了未引用参数：(.+)$/, '程式碼宣告了未引用的參數：$1', 'The code declares unused parameters: $1'],
    [
      /^策略参数 (`[^`\r\n]+`) (?:不是可调数字|只能使用数字|必须保持整数类型|未被代码引用，不能调优)$/,
      '策略參數 $1 不符合調優要求。',
      'Strategy parameter $1 is not valid for tuning.',
    ],
    [/^未知策略参数：(.+)$/, '未知的策略參數：$1', 'Unknown strategy parameter: $1'],
    [
      /^策略参数 (`[^`\r\n]+`) 必须是有限数字$/,
      '策略參數 $1 必須是有限數字。',
      'Strategy parameter $1 must be a finite number.',
    ],
    [
      /^策略参数 (`[^`\r\n]+`) 的字符串过长$/,
      '策略參數 $1 的字串過長。',
      'The string value of strategy parameter $1 is too long.',
    ],
    [
      /^策略参数 (`[^`\r\n]+`) 只允许有限数字、布尔值、字符串或非空字符串列表$/,
      '策略參數 $1 只允許有限數字、布林值、字串或非空字串清單。',
      'Strategy parameter $1 allows only finite numbers, booleans, strings, or non-empty lists of strings.',
    ],
    [/^invalid strategy code: (.+)$/, '策略語法無效：$1', 'Invalid strategy syntax: $1'],
  ],
}
