import type { MessagesByCode } from './translation'

/** The strategy checker writes in zh-CN. */
export const STRATEGY_MESSAGES: MessagesByCode = {
  EMPTY_CODE: { 策略源码不能为空: ['策略原始碼不能為空', 'Strategy source code is required.'] },
  SOURCE_TOO_LARGE: { '策略源码超过 1 MiB': ['策略原始碼超過 1 MiB。', 'Strategy source exceeds 1 MiB.'] },
  SOURCE_TOO_COMPLEX: {
    策略源码超过静态校验复杂度限制: [
      '策略原始碼超過靜態驗證的複雜度限制。',
      'Strategy source is too complex for static validation.',
    ],
  },
  INVALID_CODE: {
    无法静态解析策略源码: ['無法靜態解析策略原始碼。', 'Strategy source could not be parsed statically.'],
  },
  MISSING_INITIALIZE: {
    '策略必须定义同步函数 initialize(context)': [
      '策略必須定義同步函式 initialize(context)。',
      'A strategy must define a synchronous initialize(context) function.',
    ],
  },
  INVALID_INITIALIZE: {
    'initialize 的第一个参数必须是 context': [
      'initialize 的第一個參數必須是 context。',
      'The first parameter of initialize must be context.',
    ],
  },
  UNSAFE_IMPORT: {
    策略禁止使用该模块的通配符导入: [
      '策略不得以萬用字元匯入此模組。',
      'Strategies may not use wildcard imports from this module.',
    ],
    '策略禁止导入私有对象或文件读写 API': [
      '策略不得匯入私有物件或檔案讀寫 API。',
      'Strategies may not import private objects or file I/O APIs.',
    ],
    策略禁止访问非公开模块或内部子模块: [
      '策略不得存取非公開模組或內部子模組。',
      'Strategies may not access non-public modules or internal submodules.',
    ],
    '策略只能导入公开数值模块或平台业务 API': [
      '策略只能匯入公開數值模組或平台業務 API。',
      'Strategies may import only public numerical modules or platform APIs.',
    ],
  },
  ZWK_DATA_PREHEATING_REQUIRED: {
    'zwk_data 查询必须位于唯一的顶层同步 init_preheating_data(context) 函数内': [
      'zwk_data 查詢必須位於唯一的頂層同步 init_preheating_data(context) 函式內。',
      'zwk_data queries must be inside a single top-level synchronous init_preheating_data(context) function.',
    ],
  },
  ZWK_DATA_PREHEATING_INIT: {
    '使用 zwk_data 的策略必须在 initialize(context) 中直接调用一次 init_preheating_data(context)': [
      '使用 zwk_data 的策略必須在 initialize(context) 中直接呼叫一次 init_preheating_data(context)。',
      'Strategies that query zwk_data must call init_preheating_data(context) directly once in initialize(context).',
    ],
  },
  ZWK_DATA_INDIRECT_CALL: {
    'zwk_data 模块只能用于直接调用公开查询，不能保存或传递': [
      'zwk_data 模組只能用於直接呼叫公開查詢，不能儲存或傳遞。',
      'The zwk_data module may only be used to call public queries directly; it cannot be stored or passed on.',
    ],
    '请在预热函数中直接调用 zwk_data 查询，不能保存或间接调用': [
      '請在預熱函式中直接呼叫 zwk_data 查詢，不能儲存或間接呼叫。',
      'Call zwk_data queries directly in the preheating function; they cannot be stored or called indirectly.',
    ],
    '预热函数只能由 initialize(context) 直接调用，不能保存或间接调用': [
      '預熱函式只能由 initialize(context) 直接呼叫，不能儲存或間接呼叫。',
      'Only initialize(context) may call the preheating function; it cannot be stored or called indirectly.',
    ],
  },
  UNSAFE_CALL: {
    '策略禁止反射、动态执行或文件读写 API': [
      '策略不得使用反射、動態執行或檔案讀寫 API。',
      'Strategies may not use reflection, dynamic execution, or file I/O APIs.',
    ],
  },
  UNSAFE_DATA_IO: {
    '策略禁止直接读写文件或调用动态执行 API': [
      '策略不得直接讀寫檔案或呼叫動態執行 API。',
      'Strategies may not read or write files directly or call dynamic execution APIs.',
    ],
  },
  DUNDER_ACCESS: {
    策略禁止访问双下划线名称: ['策略不得存取雙底線名稱。', 'Strategies may not access double-underscore names.'],
  },
  PRIVATE_ACCESS: {
    策略禁止访问私有或双下划线属性: [
      '策略不得存取私有或雙底線屬性。',
      'Strategies may not access private or double-underscore attributes.',
    ],
  },
  UNSUPPORTED_DATA_MEMBERSHIP: {
    'data 不支持成员测试；请使用 bar = data[symbol] 并检查 bar 是否为 None': [
      'data 不支援成員測試；請使用 bar = data[symbol] 並檢查 bar 是否為 None。',
      'data does not support membership tests; use bar = data[symbol] and check whether bar is None.',
    ],
  },
  FORWARD_LOOKING_SHIFT: {
    策略不能使用负向时间偏移: ['策略不能使用負向時間位移。', 'Strategies cannot use negative time shifts.'],
  },
  INITIALIZE_FACTOR_LOOKAHEAD: {
    'initialize 不能读取含全区间数据的 context.df_factor；请在回调中按当前日期筛选': [
      'initialize 不能讀取含全區間資料的 context.df_factor；請在回呼中依目前日期篩選。',
      'initialize cannot read context.df_factor, which holds the whole period; filter it by the current date in a callback.',
    ],
  },
  UNFILTERED_FACTOR_LOOKAHEAD: {
    '全区间 df_factor 不能直接取末值；请先按 date < context.now 筛选': [
      '全區間 df_factor 不能直接取最後一個值；請先依 date < context.now 篩選。',
      'Do not take the last value of the whole-period df_factor; filter by date < context.now first.',
    ],
  },
  INVALID_STRATEGY_PARAMS: {
    'STRATEGY_PARAMS 没有值': ['STRATEGY_PARAMS 沒有值。', 'STRATEGY_PARAMS has no value.'],
    'STRATEGY_PARAMS 只能包含字面量': [
      'STRATEGY_PARAMS 只能包含字面值。',
      'STRATEGY_PARAMS may contain only literals.',
    ],
    'STRATEGY_PARAMS 必须是字典': ['STRATEGY_PARAMS 必須是字典。', 'STRATEGY_PARAMS must be a dictionary.'],
    'STRATEGY_PARAMS 最多包含 256 个参数': [
      'STRATEGY_PARAMS 最多包含 256 個參數。',
      'STRATEGY_PARAMS may contain at most 256 parameters.',
    ],
    '策略参数名必须是合法 Python 标识符': [
      '策略參數名稱必須是合法的 Python 識別字。',
      'Strategy parameter names must be valid Python identifiers.',
    ],
    '策略参数 `{key}` 的整数过大': [
      '策略參數 `{key}` 的整數過大。',
      'The integer value of strategy parameter `{key}` is too large.',
    ],
    '策略参数 `{key}` 必须是有限数字': [
      '策略參數 `{key}` 必須是有限數字。',
      'Strategy parameter `{key}` must be a finite number.',
    ],
    '策略参数 `{key}` 的字符串过长': [
      '策略參數 `{key}` 的字串過長。',
      'The string value of strategy parameter `{key}` is too long.',
    ],
    '策略参数 `{key}` 只允许有限数字、布尔值、字符串或非空字符串列表': [
      '策略參數 `{key}` 只允許有限數字、布林值、字串或非空字串清單。',
      'Strategy parameter `{key}` allows only finite numbers, booleans, strings, or non-empty lists of strings.',
    ],
    '代码必须在生命周期函数前声明唯一的 STRATEGY_PARAMS 参数表': [
      '程式碼必須在生命週期函式之前宣告唯一的 STRATEGY_PARAMS 參數表。',
      'The code must declare a single STRATEGY_PARAMS table before the lifecycle functions.',
    ],
    'STRATEGY_PARAMS 只能声明一次': ['STRATEGY_PARAMS 只能宣告一次。', 'STRATEGY_PARAMS may be declared only once.'],
    'STRATEGY_PARAMS 必须在模块顶层声明': [
      'STRATEGY_PARAMS 必須在模組頂層宣告。',
      'STRATEGY_PARAMS must be declared at module level.',
    ],
    'STRATEGY_PARAMS 必须声明在所有生命周期函数之前': [
      'STRATEGY_PARAMS 必須在所有生命週期函式之前宣告。',
      'STRATEGY_PARAMS must be declared before all lifecycle functions.',
    ],
    '代码缺少 initialize(context)': ['程式碼缺少 initialize(context)。', 'The code is missing initialize(context).'],
    'initialize 必须接收 context 参数': [
      'initialize 必須接收 context 參數。',
      'initialize must accept a context parameter.',
    ],
    'initialize 必须且只能复制一次 STRATEGY_PARAMS 到 context.params': [
      'initialize 必須且只能將 STRATEGY_PARAMS 複製到 context.params 一次。',
      'initialize must copy STRATEGY_PARAMS to context.params exactly once.',
    ],
    'initialize 必须使用 context.params = dict(STRATEGY_PARAMS)': [
      'initialize 必須使用 context.params = dict(STRATEGY_PARAMS)。',
      'initialize must use context.params = dict(STRATEGY_PARAMS).',
    ],
    '无法定位 STRATEGY_PARAMS 数值': [
      '無法定位 STRATEGY_PARAMS 的數值。',
      'The STRATEGY_PARAMS value could not be located.',
    ],
    'strategy parameter overrides must be a mapping': [
      '策略參數覆寫值必須是對應表。',
      'Strategy parameter overrides must be a mapping.',
    ],
  },
}
