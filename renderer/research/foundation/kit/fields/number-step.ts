const MOST_DECIMALS = 12

/** Number of decimal digits, including exponent notation such as 1e-7. */
function decimalsOf(text: string): number {
  const [digits, exponent = '0'] = text.toLowerCase().split('e')
  return Math.max(0, (digits.split('.')[1]?.length ?? 0) - Number(exponent))
}

export interface NumberField {
  value: string
  step: string
  min: string
  max: string
}

/** The value after one step up or down, or undefined if the field cannot step. Values do not snap to a grid. */
export function steppedValue({ value, step, min, max }: NumberField, direction: 1 | -1): string | undefined {
  const size = step === 'any' || step === '' ? 1 : Number(step)
  const current = value === '' ? 0 : Number(value)
  if (!Number.isFinite(size) || !Number.isFinite(current) || size <= 0) return undefined

  let next = current + direction * size
  if (min !== '') next = Math.max(next, Number(min))
  if (max !== '') next = Math.min(next, Number(max))
  if (!Number.isFinite(next)) return undefined
  const decimals = Math.min(MOST_DECIMALS, Math.max(...[step, min, max, String(current)].map(decimalsOf)))
  return String(Number(next.toFixed(decimals)))
}

/** Steps the field as if the user had typed the new value. */
export function stepField(input: HTMLInputElement | null, direction: 1 | -1): void {
  if (!input || input.disabled || input.readOnly) return
  const next = steppedValue(input, direction)
  if (next === undefined) return
  input.value = next
  input.dispatchEvent(new Event('input', { bubbles: true }))
  input.dispatchEvent(new Event('change', { bubbles: true }))
  input.focus()
}
