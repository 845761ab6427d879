import type { KitContent } from '../content'

export interface SelectOption {
  value: string
  label: KitContent
  disabled?: boolean
}

/** Reka's select treats "" as no selection, so an option with that value is given a substitute. */
export function emptyOptionKey(instanceId: string, options: readonly Pick<SelectOption, 'value'>[]): string {
  let key = `__yune_empty_option_${instanceId}__`
  while (options.some(({ value }) => value === key)) key += '_'
  return key
}
