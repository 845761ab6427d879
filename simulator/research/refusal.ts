/** A request that the service rejects. The client picks its message by the code, or else by the detail. */
export class Refusal extends Error {
  constructor(
    readonly statusCode: number,
    readonly error_code: string | undefined,
    readonly detail?: string,
  ) {
    super(error_code ?? detail)
  }
}

/** A request that no faultless client sends. */
export class Breach extends Refusal {
  constructor(detail: string, code = 'validation_error', statusCode = 422) {
    super(statusCode, code, detail)
  }
}

export const conflict = (code: string) => new Refusal(409, code)
export const missing = (code: string) => new Refusal(404, code)
