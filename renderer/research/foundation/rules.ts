/** Validates one field of a response or of a stored record. */
export type Rule = (value: unknown) => boolean

export const oneOf =
  (...allowed: unknown[]): Rule =>
  (value) =>
    allowed.includes(value)

export const orNull =
  (rule: Rule): Rule =>
  (value) =>
    value === null || rule(value)

export const optional =
  (rule: Rule): Rule =>
  (value) =>
    value === undefined || rule(value)
