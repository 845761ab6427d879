import type { KitContent } from '../content'

export interface SelectOption {
  value: string
  label: KitContent
  disabled?: boolean
}

/** The headless select takes the empty text for "nothing chosen", so an option with that value gets another one. */
export function emptyOptionKey(instanceId: string, options: readonly Pick<SelectOption, 'value'>[]): string {
  let key = `__yune_empty_option_${instanceId}__`
  while (options.some(({ value }) => value === key)) key += '_'
  return key
}
