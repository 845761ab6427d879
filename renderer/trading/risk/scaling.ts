/** Drops the binary noise of scaling by a power of ten: 0.07 × 100 is 7, not 7.000000000000001. */
export const exact = (value: number) => Number(value.toPrecision(15))

/** A number as the content of a number field: plain digits, never an exponent. */
export const fieldText = (value: number) =>
  value.toLocaleString('en-US', { useGrouping: false, maximumSignificantDigits: 15 })
