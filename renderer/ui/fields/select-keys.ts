export interface SelectOption<Id extends string | number = string> {
  id: Id
  name: string
  /** Tells an account from others of the same name. */
  code?: string
  disabled?: boolean
}

export const fullName = ({ name, code }: Pick<SelectOption, 'name' | 'code'>): string =>
  code ? `${name} · ${code}` : name

/** The option that an arrow key moves to; skips disabled ones and does not wrap. */
export function stepOption(options: readonly { disabled?: boolean }[], from: number, by: 1 | -1): number {
  for (let at = from + by; at >= 0 && at < options.length; at += by) if (!options[at]?.disabled) return at
  return from
}
