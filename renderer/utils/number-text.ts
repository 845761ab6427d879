/** Full-width characters lie at this distance from their ASCII forms. */
const FULL_WIDTH_OFFSET = 0xfee0

/** What a Chinese input method writes, as a number field takes it. */
export const toAscii = (text: string) =>
  text
    .replaceAll('。', '.')
    .replace(/[！-～]/g, (character) => String.fromCharCode(character.charCodeAt(0) - FULL_WIDTH_OFFSET))

const THOUSANDS = /^[1-9]\d{0,2}(,\d{3})+(\.\d+)?$/
const DECIMAL_COMMA = /^(\d+),(\d+)$/
const PLAIN_NUMBER = /^(\d+(\.\d+)?|\.\d+)(e[-+]?\d+)?$/i

interface NumberFieldKind {
  /** What the field shows behind its number, such as "%". */
  unit: string
  takesDecimalComma: boolean
}

/** The number as it would be typed, if the pasted text is exactly one. What can be read in two ways is refused. */
export function pastedNumber(text: string, { unit, takesDecimalComma }: NumberFieldKind): string | undefined {
  // Direction marks and the like are invisible.
  const trimmed = toAscii(text)
    .replace(/\p{Cf}/gu, '')
    .trim()
  const isMoney = unit === '' || unit === '元'
  const ending = [unit, isMoney ? '元' : ''].find((known) => known && trimmed.endsWith(known)) ?? ''
  const amount = trimmed.slice(0, trimmed.length - ending.length).trimEnd()

  const parts = /^([-+−–]?)((?:HK|US)?\p{Sc}\s*)?([-+−–]?)([\d.,].*)$/su.exec(amount)
  if (!parts) return undefined
  const [, before, currency, behind, digits] = parts
  const isOther = currency && (unit === '元' ? !/^[¥￥]/.test(currency) : unit !== '')
  if ((before && behind) || isOther) return undefined
  const sign = /[-−–]/.test(before + behind) ? '-' : ''
  const number = withoutCommas(digits, takesDecimalComma)
  return PLAIN_NUMBER.test(number) ? sign + number : undefined
}

function withoutCommas(digits: string, takesDecimalComma: boolean): string {
  const isDecimal = DECIMAL_COMMA.test(digits)
  if (!THOUSANDS.test(digits)) return takesDecimalComma ? digits.replace(DECIMAL_COMMA, '$1.$2') : digits
  // "1,234" is refused where it could also be 1.234.
  return takesDecimalComma && isDecimal ? digits : digits.replaceAll(',', '')
}
