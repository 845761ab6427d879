/*
 * Checks factor and strategy names against shared rules and returns a message or null. The kinds
 * differ only in the endings they refuse: "alpha.py" fails for both, "alpha.formula" only for
 * factors.
 */
import type { Translate } from '@/renderer/research/foundation/i18n'

const MAX_NAME_LENGTH = 200
/** A name becomes a file name in the workspace. */
const UNSAFE_NAME = /^\p{White_Space}|\p{White_Space}$|[\p{Cc}\p{Cs}/\\]|^\.{1,2}$/u

/**
 * Picks the first of the translations, for callers that pass no translator.
 */
const inChinese: Translate = (zhCN) => zhCN

function isValidName(name: string, sourceExtension: RegExp): boolean {
  // Spreading counts code points, so an emoji outside the basic plane counts as 1 where `length`
  // would give 2.
  const length = [...name].length
  return length >= 1 && length <= MAX_NAME_LENGTH && !UNSAFE_NAME.test(name) && !sourceExtension.test(name)
}

/** The error message, or null for a valid name. */
export const validateFactorName = (name: string, t: Translate = inChinese): string | null =>
  isValidName(name, /\.(?:py|formula)$/i)
    ? null
    : t(
        '因子名称无效：需为 1–200 个字符，且不能包含首尾空白、控制字符或路径分隔符。请使用不带源码后缀的因子名称。',
        '因子名稱無效：長度需為 1–200 個字元，且不能包含首尾空白、控制字元或路徑分隔符。請使用不含原始碼副檔名的因子名稱。',
        'Factor name must be 1–200 characters, have no leading or trailing spaces, control characters, or path separators, and omit source file extensions.',
      )

export const validateStrategyName = (name: string, t: Translate = inChinese): string | null =>
  isValidName(name, /\.py$/i)
    ? null
    : t(
        '策略名称无效：需为 1–200 个字符，且不能包含首尾空白、控制字符或路径分隔符，也不能以 .py 结尾。',
        '策略名稱無效：長度需為 1–200 個字元，且不能包含首尾空白、控制字元或路徑分隔符，也不能以 .py 結尾。',
        'Strategy name must be 1–200 characters, have no leading or trailing spaces, control characters, or path separators, and must not end in .py.',
      )
