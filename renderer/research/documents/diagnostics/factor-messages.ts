import type { Messages, MessagesByCode } from './translation'

/** The factor checker writes in English. */
export const FACTOR_MESSAGES: MessagesByCode = {
  EMPTY_CODE: {
    'factor code is required for analysis': ['分析需要因子程式碼。', 'Factor source code is required for analysis.'],
  },
  UNSAFE_IMPORT: {
    'python factor imports must be from the approved public modules': [
      'Python 因子只能從核准的公開模組匯入。',
      'Python factors may import only from the approved public modules.',
    ],
    'python factor imports must use public NumPy, pandas or SciPy computational modules': [
      'Python 因子只能匯入公開的 NumPy、pandas 或 SciPy 計算模組。',
      'Python factors may import only public NumPy, pandas, or SciPy computational modules.',
    ],
  },
  UNKNOWN_IDENTIFIER: { 'unknown factor identifier: ': ['未知的因子識別字：', 'Unknown factor identifier: '] },
  FORBIDDEN_CONSTRUCT: {
    'formula contains a forbidden construct': [
      '公式包含不允許的語法結構。',
      'The formula contains a forbidden construct.',
    ],
  },
  MISSING_ENTRY: {
    'python factor must implement calculate(self, factors)': [
      'Python 因子必須實作 calculate(self, factors)。',
      'A Python factor must implement calculate(self, factors).',
    ],
  },
  COMPLEXITY_LIMIT: {
    'factor code exceeds static validation complexity limit': [
      '因子程式碼超過靜態驗證的複雜度限制。',
      'Factor code is too complex for static validation.',
    ],
  },
  INVALID_FACTOR: {
    'python factor calls an unsupported function': [
      'Python 因子呼叫了不支援的函式。',
      'The Python factor calls an unsupported function.',
    ],
    'python factor does not support dynamic keyword expansion': [
      'Python 因子不支援動態關鍵字展開。',
      'Python factors do not support dynamic keyword expansion.',
    ],
    'pandas calculation requires a computational callable or supported reducer': [
      'pandas 計算需要計算用函式或支援的彙總函式。',
      'A pandas calculation requires a computational callable or a supported reducer.',
    ],
    'FACTOR_PARAMS may only be read with a declared static string key': [
      'FACTOR_PARAMS 只能使用已宣告的靜態字串鍵讀取。',
      'FACTOR_PARAMS may only be read with a declared static string key.',
    ],
    "factor fields must use factors['name'] from the selected market": [
      "因子欄位必須使用所選市場的 factors['name']。",
      "Factor fields must use factors['name'] from the selected market.",
    ],
    'python factor cannot index a module or callable': [
      'Python 因子不能對模組或函式取索引。',
      'A Python factor cannot index a module or callable.',
    ],
    'python factor does not support dynamic dictionary expansion': [
      'Python 因子不支援動態字典展開。',
      'Python factors do not support dynamic dictionary expansion.',
    ],
    'python factor methods require plain arguments without defaults or annotations': [
      'Python 因子方法的參數不能帶預設值或型別註記。',
      'Python factor methods require plain arguments without defaults or annotations.',
    ],
    'python factor methods must be undecorated instance methods': [
      'Python 因子方法必須是沒有裝飾器的實例方法。',
      'Python factor methods must be undecorated instance methods.',
    ],
    'python factor must define one class inheriting Factor': [
      'Python 因子必須定義一個繼承 Factor 的類別。',
      'A Python factor must define one class inheriting Factor.',
    ],
    'python factor only permits scientific imports and one Factor class at module level': [
      'Python 因子的模組頂層只能有科學計算匯入與一個 Factor 類別。',
      'At module level, a Python factor permits only scientific imports and one Factor class.',
    ],
    'python factor class contains unsupported members': [
      'Python 因子類別包含不支援的成員。',
      'The Python factor class contains unsupported members.',
    ],
    'unsupported factor constant': ['不支援的因子常數。', 'Unsupported factor constant.'],
    'formula constants must be numeric': ['公式常數必須是數字。', 'Formula constants must be numeric.'],
    'formula operators do not accept keyword arguments': [
      '公式運算子不接受關鍵字參數。',
      'Formula operators do not accept keyword arguments.',
    ],
  },
  UNSUPPORTED_OPERATOR: {
    'formula calls an unsupported operator': [
      '公式呼叫了不支援的運算子。',
      'The formula calls an unsupported operator.',
    ],
  },
}

/** Sent under several codes. */
export const FACTOR_PARAMS_MESSAGES: Messages = {
  'FACTOR_PARAMS values must be supported literal values': [
    'FACTOR_PARAMS 的值必須是支援的字面值。',
    'FACTOR_PARAMS values must be supported literals.',
  ],
  'FACTOR_PARAMS numeric values must be finite': [
    'FACTOR_PARAMS 數值必須是有限數字。',
    'FACTOR_PARAMS numeric values must be finite.',
  ],
  'FACTOR_PARAMS values must be finite numbers, booleans, strings, or string lists': [
    'FACTOR_PARAMS 的值必須是有限數字、布林值、字串或字串清單。',
    'FACTOR_PARAMS values must be finite numbers, booleans, strings, or lists of strings.',
  ],
  'FACTOR_PARAMS may be declared only once at module level': [
    'FACTOR_PARAMS 只能在模組頂層宣告一次。',
    'FACTOR_PARAMS may be declared only once at module level.',
  ],
  'FACTOR_PARAMS must be a literal dictionary': [
    'FACTOR_PARAMS 必須是字面值字典。',
    'FACTOR_PARAMS must be a literal dictionary.',
  ],
  'FACTOR_PARAMS keys must be static string literals': [
    'FACTOR_PARAMS 的鍵必須是靜態字串字面值。',
    'FACTOR_PARAMS keys must be static string literals.',
  ],
  'FACTOR_PARAMS cannot be reassigned or mutated': [
    'FACTOR_PARAMS 不能重新指派或變更。',
    'FACTOR_PARAMS cannot be reassigned or mutated.',
  ],
  'FACTOR_PARAMS may only be read with a static string key': [
    'FACTOR_PARAMS 只能使用靜態字串鍵讀取。',
    'FACTOR_PARAMS may only be read with a static string key.',
  ],
  'FACTOR_PARAMS values cannot be accessed through attributes': [
    '不能透過屬性存取 FACTOR_PARAMS 的值。',
    'FACTOR_PARAMS values cannot be accessed through attributes.',
  ],
  'FACTOR_PARAMS values cannot be indexed or mutated': [
    '不能索引或變更 FACTOR_PARAMS 的值。',
    'FACTOR_PARAMS values cannot be indexed or mutated.',
  ],
}
