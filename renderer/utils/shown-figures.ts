// A figure whose shown digits are all zero is neither a gain nor a loss, whatever it was before it was rounded.

/** Drops the sign in front of zeros: "-0.00%" is "0.00%". */
export const withoutZeroSign = (text: string): string => (/[1-9]/.test(text) ? text : text.replace(/[+-]/, ''))

/** The sign of a figure by the text that shows it. A missing one, "—", has none. */
export function shownSign(text: string): -1 | 0 | 1 {
  if (!/[1-9]/.test(text)) return 0
  return text.includes('-') ? -1 : 1
}
